// Enters in the Android and iOS projects that Capacitor generates what only their own files can say. Capacitor runs it by
// itself at the end of each `cap add` and `cap sync`; what is there already stays.
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { root } from './packages.mjs'

const has = (file) => existsSync(resolve(root, file))

/** A later template may lack what `edit` looks for. So the file must have all that is `wanted` afterwards. */
function change(file, wanted, edit) {
  if (!has(file)) return
  const path = resolve(root, file)
  const before = readFileSync(path, 'utf8')
  const after = edit(before)
  const missing = wanted.find((part) => !part.test(after))
  if (missing) throw new Error(`${file} lacks ${missing}, and what was to be changed into it`)
  if (after === before) return
  writeFileSync(path, after)
  console.log(`Completed ${file}`)
}

/** Each entry stands before the last occurrence of `place`, unless the file mentions its name. */
const enter = (file, entries) =>
  change(file, [], (text) => {
    for (const [name, entry, place] of entries) {
      if (text.includes(name)) continue
      const at = text.lastIndexOf(place)
      if (at < 0) throw new Error(`${file} lacks ${name}, and has no "${place}" to put it before`)
      text = text.slice(0, at) + entry + text.slice(at)
    }
    return text
  })

// The reader of codes needs Android 8.
change('android/variables.gradle', [/minSdkVersion = \d/], (text) =>
  text.replace(/(minSdkVersion = )(\d+)/, (_, name, version) => name + Math.max(26, version)),
)

// Passkeys before Android 14 come from Google's services, which their plugin leaves to the app.
enter('android/app/build.gradle', [
  [
    'credentials-play-services-auth',
    '    implementation "androidx.credentials:credentials-play-services-auth:1.5.0"\n',
    "}\n\napply from: 'capacitor.build.gradle'",
  ],
])

const permissions = ['CAMERA', 'RECORD_AUDIO', 'MODIFY_AUDIO_SETTINGS', 'READ_CONTACTS', 'WRITE_CONTACTS']
enter('android/app/src/main/AndroidManifest.xml', [
  // The page makes room for the keyboard; a web view that shrinks as well would do it twice.
  [
    'windowSoftInputMode',
    'android:windowSoftInputMode="adjustNothing"\n            ',
    'android:name=".MainActivity"',
  ],
  ...permissions.map((name) => [
    `android.permission.${name}"`,
    `    <uses-permission android:name="android.permission.${name}" />\n`,
    '</manifest>',
  ]),
  // An app sees only those others that it names: without them the choice of a photo would open files, not the camera.
  [
    '<queries>',
    `
    <queries>
        <intent><action android:name="android.media.action.IMAGE_CAPTURE" /></intent>
        <intent><action android:name="android.media.action.VIDEO_CAPTURE" /></intent>
    </queries>
`,
    '</manifest>',
  ],
])

// A copy of the app's data would outlive a sign-out, with its tokens and chats. From Android 12 on, moving to a new phone
// needs rules of its own.
const rulesFile = 'android/app/src/main/res/xml/data_extraction_rules.xml'
if (has('android') && !has(rulesFile))
  writeFileSync(
    resolve(root, rulesFile),
    `<?xml version="1.0" encoding="utf-8"?>
<data-extraction-rules>
    <device-transfer>
${['root', 'file', 'database', 'sharedpref', 'external'].map((domain) => `        <exclude domain="${domain}" />\n`).join('')}    </device-transfer>
</data-extraction-rules>
`,
  )
change('android/app/src/main/AndroidManifest.xml', [/allowBackup="false"/, /dataExtractionRules/], (text) =>
  text.replace(
    'android:allowBackup="true"',
    'android:allowBackup="false"\n        android:dataExtractionRules="@xml/data_extraction_rules"',
  ),
)

// The page lies behind the system's bars, as Android 15 has it by itself, and makes room for the keyboard. Older ones than
// Android 11 don't tell it of a keyboard: there it stays between the bars, and the system makes it smaller.
change('android/app/src/main/java/app/parlivo/messenger/MainActivity.java', [/EdgeToEdge\.enable/], (text) =>
  text.replace(
    `import com.getcapacitor.BridgeActivity;

public class MainActivity extends BridgeActivity {}`,
    `import android.os.Build;
import android.os.Bundle;
import android.view.WindowManager;
import androidx.activity.EdgeToEdge;
import com.getcapacitor.BridgeActivity;

public class MainActivity extends BridgeActivity {

    @Override
    protected void onCreate(Bundle savedInstanceState) {
        if (Build.VERSION.SDK_INT >= Build.VERSION_CODES.R) EdgeToEdge.enable(this);
        else getWindow().setSoftInputMode(WindowManager.LayoutParams.SOFT_INPUT_ADJUST_RESIZE);
        super.onCreate(savedInstanceState);
    }
}`,
  ),
)

// Without the keys of a Firebase project the plugin would end the app as soon as notifications are allowed.
if (!has('android/app/google-services.json'))
  change('android/app/src/main/assets/capacitor.plugins.json', [], (text) => {
    console.log('The Android app gets no notifications: android/app/google-services.json is missing')
    const plugins = JSON.parse(text).filter(({ pkg }) => pkg !== '@capacitor/push-notifications')
    return JSON.stringify(plugins, null, '\t')
  })

// The passkeys' package still names the iOS of Capacitor 7, and its product otherwise than Capacitor looks for it: Xcode
// would refuse the project for either.
change(
  'node_modules/capacitor-passkey-plugin/Package.swift',
  [/iOS\(\.v1[5-9]\)/, /"CapacitorPasskey/],
  (text) =>
    text.replace('.iOS(.v14)', '.iOS(.v15)').replace(/(\.library\(\s*name: ")(?=Passkey)/, '$1Capacitor'),
)

// iOS ends an app that asks for one of these without giving a reason.
const reasons = {
  NSCameraUsageDescription: 'For photos, video messages, calls and QR codes.',
  NSContactsUsageDescription: 'To find the people you know.',
  NSMicrophoneUsageDescription: 'For voice messages, video messages and calls.',
  NSPhotoLibraryAddUsageDescription: 'To save photos and videos from your chats.',
  NSPhotoLibraryUsageDescription: 'To send photos and videos.',
}
const setting = (name, value) => [
  `<key>${name}</key>`,
  `\t<key>${name}</key>\n\t${value}\n`,
  '</dict>\n</plist>',
]
enter('ios/App/App/Info.plist', [
  ...Object.entries(reasons).map(([name, reason]) => setting(name, `<string>${reason}</string>`)),
  // Calls and voice notes go on when the screen is locked.
  setting('UIBackgroundModes', '<array><string>audio</string></array>'),
])

// The address for notifications reaches the page through the app's delegate, and is given to apps that are entitled alone.
enter('ios/App/App/AppDelegate.swift', [
  [
    'capacitorDidRegisterForRemoteNotifications',
    `
    func application(_ application: UIApplication, didRegisterForRemoteNotificationsWithDeviceToken deviceToken: Data) {
        NotificationCenter.default.post(name: .capacitorDidRegisterForRemoteNotifications, object: deviceToken)
    }

    func application(_ application: UIApplication, didFailToRegisterForRemoteNotificationsWithError error: Error) {
        NotificationCenter.default.post(name: .capacitorDidFailToRegisterForRemoteNotifications, object: error)
    }
`,
    '}',
  ],
])
if (has('ios') && !has('ios/App/App/App.entitlements'))
  writeFileSync(
    resolve(root, 'ios/App/App/App.entitlements'),
    `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
	<key>aps-environment</key>
	<string>development</string>
</dict>
</plist>
`,
  )
change(
  'ios/App/App.xcodeproj/project.pbxproj',
  [/CODE_SIGN_ENTITLEMENTS/, /DEPLOYMENT_TARGET = (15\.[4-9]|1[6-9]|[2-9]\d)/],
  (text) => {
    const entitled = text.includes('CODE_SIGN_ENTITLEMENTS')
      ? text
      : text.replace(/(\s+)(?=CODE_SIGN_STYLE)/g, '$1CODE_SIGN_ENTITLEMENTS = App/App.entitlements;$1')
    return entitled.replaceAll('IPHONEOS_DEPLOYMENT_TARGET = 15.0;', 'IPHONEOS_DEPLOYMENT_TARGET = 15.4;')
  },
)
