export const time = {
  sec: (s: number) => `${s}秒`,
  minSec: (m: number, s: string) => `${m}分${s}秒`,
  hourMin: (h: number, m: string) => `${h}時間${m}分`,
  ifAwake: '（そのとき、この Mac が起きていれば）',
  resumesAt: (h: number, m: string) => `${h}時${m}分に再開`,
  minutes: (n: number) => `${n}分`,
  hours: (n: number) => `${n}時間`,
  days: (n: number) => `${n}日`,
}
