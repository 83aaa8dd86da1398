import type { legalRu } from './legal.ru'
import type { Translation } from './shape'

// Draft: the service's owner must review these documents before anybody relies on them.
export const legalEn: Translation<typeof legalRu> = {
  legal: {
    rules: {
      title: 'Rules',
      updated: 'Last updated: 23 December 2026',
      s1: {
        title: '1. General',
        text: 'These rules apply to everyone who uses the Parlivo app. By signing up and using the app, you accept them.',
      },
      s2: {
        title: '2. Conduct',
        items: [
          'Respect others: no insults and no bullying.',
          "Don't pretend to be somebody else.",
          "Don't send spam or unwanted advertising.",
          "Don't publish other people's personal data, messages or photos without their consent.",
        ],
      },
      s3: {
        title: '3. What may not be posted',
        items: [
          'Threats and calls to violence',
          'Hatred towards people because of their origin, faith, gender or other traits',
          'Pornography, and sexual content of any kind involving children',
          'Fraud, malware and links to either',
          'Advertising for drugs, weapons or other illegal goods',
          "Anything that breaks the law or infringes somebody's copyright",
        ],
      },
      s4: {
        title: '4. Responsibility for content',
        text: 'You are responsible for the messages, posts, stories, files and everything else that you send and publish. The app does not review them before they are sent.',
      },
      s5: {
        title: '5. Reports and moderation',
        text: 'You can block a person who bothers you, and they will no longer be able to message you. You can report a message from its menu. Write to {email} about anything else that breaks the rules.',
      },
      s6: {
        title: '6. Account',
        text: 'Each person may have only one account. Accounts may not be transferred or sold. You can delete your account in Settings → Account → Delete account.',
      },
      s7: {
        title: '7. Changes to the rules',
        text: 'The rules may change. The date at the top of the page shows the last revision.',
      },
    },
    privacy: {
      title: 'Privacy policy',
      updated: 'Last updated: 23 December 2026',
      s1: {
        title: '1. Who processes your data',
        text: 'Your data is processed by the Parlivo app and its team. If you have questions or want to withdraw your consent, write to {email}.',
      },
      s2: {
        title: '2. What data we collect',
        items: [
          'Your phone number, if you sign in by call or have linked a number.',
          'Your profile: nickname, name, photo, cover, email and privacy settings.',
          'Sign-in data: your password, or the public part of your passkey and the name of the device it was created on. Your face, fingerprint and PIN never leave the device.',
          'Everything you send to chats and channels: text, photos, videos, voice messages, files and reactions.',
          'Your posts, stories and comments, your votes in polls on posts, and what you have viewed.',
          'Your contact list in the app and, if you search for people you know, the phone numbers in your address book.',
          'Your call history: who you talked to, when and for how long.',
          'Your Steam profile, games and items, if you have linked Steam.',
          "Technical data: when you were online, which messages you have read, your device's identifier and its address for notifications.",
        ],
      },
      s3: {
        title: '3. What the data is for',
        items: [
          'To let you into your account and keep others out.',
          'To deliver messages, calls and notifications.',
          'To keep your chats available on all your devices.',
          'To help you and people you know find each other.',
          'To show your profile, posts and stories to the people you allow.',
          'To look into reports and answer your messages.',
        ],
      },
      s4: {
        title: '4. Access to device features',
        text: 'Parlivo asks for a permission when a feature needs it. If you refuse, everything else keeps working.',
        items: [
          'Camera: to take photos, videos and stories, make video calls and scan QR codes.',
          'Microphone: to record voice messages and videos, and to talk in calls and voice channels.',
          'Contacts: to find people you know, using the numbers in your address book.',
          'Photos and files: to send them and save the ones you receive.',
          'Notifications: to show new messages and the current call.',
        ],
      },
      s5: {
        title: '5. What the app does not do',
        items: [
          'It shows no ads.',
          'It contains no third-party analytics or ad trackers.',
          'It does not track your location.',
          'It does not record calls or voice channels.',
          'It does not read your address book until you search for people you know.',
        ],
      },
      s6: {
        title: '6. How data is protected',
        text: "The app talks to the servers over a secure connection, and the sound and video of calls are encrypted in transit. Photos and files open through temporary links. There is no end-to-end encryption: your chats are stored on the service's servers. The copy on your device is not encrypted separately, so we recommend using a screen lock.",
      },
      s7: {
        title: '7. Who receives the data',
        text: "Besides the service's own servers, some of the data reaches:",
        items: [
          'Other users: what you send them, publish and show on your profile.',
          'The notification services of Android and iOS: they deliver notifications to your device.',
          'Steam, if you have linked it: the service requests your profile, games and items there.',
          "Other websites: link previews load pictures and icons from them, and when the connection fails the app contacts them to check internet access. They see your device's IP address.",
        ],
      },
      s8: {
        title: '8. Where and how long data is stored',
        items: [
          "Your profile, chats and posts are stored on the service's servers. You can delete them in the app.",
          'Stories are visible for 24 hours. In the archive and albums they stay until you delete them.',
          'A copy of your chats and media is kept on your device so that chats open fast and work offline. The app deletes it when you sign out.',
          "App settings and the saved contact list may stay on the device after you sign out. Clear the app's data to erase them.",
        ],
      },
      s9: {
        title: '9. Your rights',
        items: [
          'See and change the data in your profile.',
          'Decide who sees your profile, name and number, and who can message and call you.',
          'Delete your messages, posts, comments and stories.',
          'Revoke permissions in your device settings and unlink Steam.',
          'Find out what data is stored about you, have it corrected or withdraw your consent: write to {email}.',
        ],
      },
      s10: {
        title: '10. Deleting your account',
        text: 'You can delete your account in Settings → Account → Delete account. It cannot be restored. The app will erase the copy of your chats on this device. Messages you have already sent may remain with the people you sent them to.',
      },
      s11: {
        title: '11. Minimum age',
        text: 'You must be at least 12 years old to use Parlivo.',
      },
      s12: {
        title: '12. Changes to this policy',
        text: 'This policy may change. The current version is published in the app and at parlivo.example, with its date at the top of the page.',
      },
    },
    about: {
      title: 'About',
      s1: {
        title: 'Parlivo',
        text: 'Parlivo is a messenger for friends and communities. Send your questions and ideas to {email}.',
      },
      s2: {
        title: 'What you can do',
        items: [
          'Chat one to one and in groups, with voice messages, videos, files and stickers',
          'Make audio and video calls',
          'Join communities with text and voice channels',
          'Share posts and 24-hour stories',
          'Show your Steam games on your profile and choose who sees it',
        ],
      },
      s3: {
        title: 'Where it works',
        items: ['Android', 'iOS', 'Web browser'],
      },
    },
  },
}
