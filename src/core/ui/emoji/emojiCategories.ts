// What the emoji picker offers. No emoji stands in two categories.

export interface EmojiCategory {
  /**
   * Differs for each category; emoji.test.ts expects these ids in this order.
   */
  id: string
  /** The emoji on its tab */
  tab: string
  /**
   * Holds the tab's emoji too, and each entry is one complete emoji, never an empty string.
   */
  emojis: readonly string[]
}

const split = (emojis: string): string[] => emojis.trim().split(/\s+/)

/**
 * The lists are split once, when the module loads. Rows hold 20 emoji, with a last row of 10 in
 * travel and objects, so travel has 20 + 20 + 10 = 50. Whoever adds or removes one has to change
 * the counts in emoji.test.ts too: that of the category, the total, and the number with U+FE0F if
 * it carries one. That character asks for the coloured form where a sign would otherwise be drawn
 * as text.
 */
export const emojiCategories: readonly EmojiCategory[] = [
  {
    id: 'smileys',
    tab: '😀',
    emojis: split(`
      😀 😃 😄 😁 😆 😅 🤣 😂 🙂 🙃 😉 😊 😇 🥰 😍 🤩 😘 😚 🥲 😋
      😛 😜 🤪 😝 🤑 🤗 🤭 🤫 🤔 🤐 🤨 😐 😑 😶 😏 😒 🙄 😬 🤥 😌
      😔 😪 🤤 😴 😷 🤒 🤕 🤢 🤮 🤧 🥵 🥶 🥴 😵 🤯 🤠 🥳 🥸 😎 🤓
      🧐 😕 😟 ☹️ 😮 😲 😳 🥺 😨 😰 😥 😢 😭 😱 😖 😣 😞 😓 😩 😫
      🥱 😤 😡 😠 🤬 😈 💀 💩 🤡 👻 🤖 😺 😸 😹 😻 😼 🙀 😿 😾 😽`),
  },
  {
    id: 'gestures',
    tab: '👍',
    emojis: split(`
      👍 👎 👌 🤌 🤏 ✌️ 🤞 🤟 🤘 🤙 👈 👉 👆 👇 ☝️ 👋 🤚 🖐️ ✋ 🖖
      👏 🙌 👐 🤲 🤝 🙏 ✍️ 💅 🤳 💪 🦾 👂 👃 🧠 🫀 🦷 👀 👁️ 👅 👄
      👶 👦 👧 👨 👩 👴 👵 🙋 🤦 🤷 🙅 🙆 💁 🙇 🚶 🏃 💃 🕺 👯 👫`),
  },
  {
    id: 'hearts',
    tab: '❤️',
    emojis: split(`
      ❤️ 🧡 💛 💚 💙 💜 🖤 🤍 🤎 💔 ❣️ 💕 💞 💓 💗 💖 💘 💝 💟 ❤️‍🔥
      ❤️‍🩹 💌 💋 💯 💢 💥 💫 💦 💨 ✨ 🌟 ⭐ 🔥 🎉 🎊 🎁 🎈 🎀 🏆 🥇`),
  },
  {
    id: 'animals',
    tab: '🐶',
    emojis: split(`
      🐶 🐱 🐭 🐹 🐰 🦊 🐻 🐼 🐨 🐯 🦁 🐮 🐷 🐸 🐵 🙈 🙉 🙊 🐔 🐧
      🐦 🐤 🦆 🦅 🦉 🦇 🐺 🐗 🐴 🦄 🐝 🐛 🦋 🐌 🐞 🐜 🕷️ 🦂 🐢 🐍
      🦎 🐙 🦑 🦐 🦀 🐠 🐬 🐳 🦈 🐊 🐘 🦒 🦘 🐪 🐑 🐐 🦌 🐓 🕊️ 🐿️
      🦔 🐾 🌵 🎄 🌲 🌳 🌴 🌱 🍀 🍁 🍄 💐 🌷 🌹 🌻 🌸 🌼 🌙 ⚡ 🌈`),
  },
  {
    id: 'food',
    tab: '🍕',
    emojis: split(`
      🍏 🍎 🍐 🍊 🍋 🍌 🍉 🍇 🍓 🫐 🍈 🍒 🍑 🥭 🍍 🥥 🥝 🍅 🍆 🥑
      🥦 🥬 🥒 🌶️ 🫑 🌽 🥕 🧄 🧅 🥔 🍠 🥐 🥯 🍞 🥖 🥨 🧀 🥚 🍳 🥞
      🧇 🥓 🍔 🍕 🍟 🌭 🥪 🌮 🌯 🥙 🧆 🥗 🍝 🍜 🍲 🍛 🍣 🍱 🥟 🍤
      🍙 🍚 🍦 🍩 🍪 🎂 🍰 🧁 🍫 🍬 🍭 🍿 🍯 ☕ 🍵 🥤 🍺 🍻 🥂 🍷`),
  },
  {
    id: 'activities',
    tab: '⚽',
    emojis: split(`
      ⚽ 🏀 🏈 ⚾ 🥎 🎾 🏐 🏉 🥏 🎱 🏓 🏸 🏒 🏑 🥍 🏏 🥅 ⛳ 🏹 🎣
      🥊 🥋 🛹 🛼 🛷 ⛸️ 🥌 🎿 ⛷️ 🏂 🏋️ 🤸 🤾 🧗 🏄 🏊 🚴 🎯 🎳 🎮
      🕹️ 🎰 🎲 🧩 ♟️ 🎭 🎨 🎬 🎤 🎧 🎼 🎹 🥁 🎷 🎺 🎸 🪕 🎻 🎟️ 🎪`),
  },
  {
    id: 'travel',
    tab: '🚗',
    emojis: split(`
      🚗 🚕 🚙 🚌 🚎 🏎️ 🚓 🚑 🚒 🚚 🚜 🛵 🏍️ 🚲 🛴 🚂 🚆 🚇 🚋 ✈️
      🛩️ 🚀 🛸 🚁 ⛵ 🚤 🛳️ ⛴️ 🚢 ⚓ 🗺️ 🗿 🗽 🗼 🏰 🏟️ 🎡 🎢 ⛲ 🏖️
      🏝️ 🌋 🏔️ ⛺ 🏠 🏙️ 🌃 🌉 🌅 🌌`),
  },
  {
    id: 'objects',
    tab: '💡',
    emojis: split(`
      ⌚ 📱 💻 ⌨️ 🖥️ 🖨️ 🖱️ 💾 💿 📷 🎥 📞 📺 📻 🎙️ ⏰ ⏱️ ⌛ 🔋 🔌
      💡 🔦 🕯️ 🗑️ 💸 💵 💳 💎 ⚖️ 🧰 🔧 🔨 🛠️ ⛏️ 🔩 ⚙️ 🧲 💣 🧨 🔪
      🗡️ ⚔️ 🛡️ 🔮 🔭 🔬 💊 💉 🩹 🧬 🌡️ 🧹 🧻 🚿 🛁 🧼 🔑 🚪 🛋️ 🛏️
      🧸 🖼️ 🛒 ✉️ 📦 📚 📖 ✏️ 📌 ✂️`),
  },
  {
    id: 'symbols',
    tab: '✅',
    emojis: split(`
      ✅ ❌ ❎ ✔️ ☑️ ❗ ❓ ❕ ❔ ‼️ ⁉️ ⭕ 🚫 ⛔ ⚠️ ♻️ 🔞 🔔 🔕 💤
      🔴 🟠 🟡 🟢 🔵 🟣 ⚫ ⚪ ➡️ ⬅️ ⬆️ ⬇️ ↗️ ↘️ ↔️ ↩️ ↪️ 🔄 🔃 🔙
      🔚 🔛 🔜 🔝 🎵 🎶 ➕ ➖ ➗ ✖️ ✝️ ☦️ ☪️ 🕉️ ☸️ ✡️ 🕎 ☯️ ☮️ 🛐
      ♈ ♉ ♊ ♋ ♌ ♍ ♎ ♏ ♐ ♑ ♒ ♓ 🆗 🆒 🆕 🆓 🆙 🆘 🆖 🆚`),
  },
]
