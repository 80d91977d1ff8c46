type Memo = {
  no: number
  source: 'human' | 'ai'
  at: string
  text: string
  /** The whole text's length, when `text` is only its head. */
  total: string | null
  with: string | null
  due: string | null
  replyTo: string | null
}

function tags(numbers: number[]): string {
  return numbers.map(no => `[M${no}]`).join(' ')
}

// The rebuilt opening is checked for the tag [M<no>] of every open commitment, so each text that
// names a commitment writes it in this form. Japanese words in angle brackets are literal.
export const rebuild = {
  memo: {
    added: (no: number) =>
      `Vantrel の約束の台帳に [M${no}] を書きました。済んだら \`vantrel memo done ${no} "<どう済んだか>"\` で閉じてください。`,
    done: (no: number) => `Vantrel の約束の台帳の [M${no}] を閉じました。`,
    alreadyDone: (no: number) => `Vantrel の約束の台帳の [M${no}] はもう閉じています。`,
    missing: (no: number | string) =>
      `Vantrel の約束の台帳に [M${no}] はありません（\`vantrel memo list\` で番号を確かめてください）。`,
    emptyText:
      '本文がありません。`vantrel memo add "<中身>" [--with <相手>] [--due <期限>]` の形で書いてください。',
    noNumber:
      '番号がありません。`vantrel memo done <番号> "<どう済んだか>"` の形で書いてください（まとめて閉じるなら `vantrel memo done 3,5,7 "<どう済んだか>"`）。',
    unknownSub: (sub: string) =>
      `vantrel memo ${sub} は知らない操作です。add / done / list / show のどれかを使ってください。`,
    listHead: 'Vantrel の約束の台帳（未完了の約束と決めごと）:',
    listEmpty: 'Vantrel の約束の台帳に未完了の約束はありません。',
    line: (m: Memo) => {
      const head =
        m.source === 'human' ? `[M${m.no}] 人の指示（${m.at}）: ` : `[M${m.no}]（${m.at}） `
      const cut =
        m.total === null
          ? ''
          : `…（ここまでが頭。全 ${m.total} 字。全文は \`vantrel memo show ${m.no}\`）`
      const facts = [m.with && `相手: ${m.with}`, m.due && `期限: ${m.due}`].filter(Boolean)
      const about = facts.length > 0 ? `（${facts.join(' / ')}）` : ''
      const reply = m.replyTo ? `（直前の返答の末尾「${m.replyTo}」への返事）` : ''
      return `${head}${m.text}${cut}${about}${reply}`
    },
    // Characters; the same content takes about twice as many in English.
    replyTo: { maxText: 40, tail: 200 },
    folded: (tags: string, n: number) =>
      `（これより古い未完了 ${n} 件は札だけ: ${tags}。本文は \`vantrel memo list\`、1件の全文は \`vantrel memo show <番号>\` で読む）`,
    showHead: (no: number, chars: string, done: boolean) =>
      `Vantrel の約束の台帳の [M${no}] の全文（${chars} 字${done ? '・閉じた約束' : ''}）:`,
    noShowNumber: '番号がありません。`vantrel memo show <番号>` の形で書いてください。',
    doneMany: (closed: number[], already: number[], missing: number[]) =>
      [
        closed.length > 0 && `Vantrel の約束の台帳の ${tags(closed)} を閉じました。`,
        already.length > 0 && `${tags(already)} はもう閉じています。`,
        missing.length > 0 &&
          `${tags(missing)} はありません（\`vantrel memo list\` で番号を確かめてください）。`,
      ]
        .filter(Boolean)
        .join(' '),
  },
  history: {
    emptyQuery: '語がありません。`vantrel history search "<語>"` の形で書いてください。',
    unknownSub: (sub: string) =>
      `vantrel history ${sub} は知らない操作です。search（語で引く）か show（行番号の1件を全文で読む）を使ってください。`,
    none: (q: string) => `「${q}」を含む記録はありません。`,
    head: (q: string, shown: number, total: number) =>
      total > shown
        ? `「${q}」を含む記録 ${total} 件のうち、新しい ${shown} 件（行番号・種類・抜粋）:`
        : `「${q}」を含む記録 ${total} 件（行番号・種類・抜粋）:`,
    fullHint: (command: string) => `全文は \`${command}\` で読めます。`,
    seqPlaceholder: '<行番号>',
    searchUsage: 'vantrel history search "<語>"',
    noSeq: (search: string) =>
      `行番号がありません。\`vantrel history show <行番号>\` の形で書いてください（行番号は \`${search}\` の結果の左端）。`,
    missingSeq: (seq: number, search: string) =>
      `行 ${seq} に読める記録はありません。行番号は \`${search}\` の結果の左端で確かめてください。`,
    badFrom: (total: number) =>
      `--from は 1〜${total} の字の位置で書いてください（この記録は全 ${total} 字）。`,
    showHead: (seq: number, kind: string, total: number) => `行 ${seq}（${kind}・全 ${total} 字）:`,
    showMore: (total: number, from: number, to: number, command: string) =>
      `（全 ${total} 字のうち ${from}〜${to} 字。続きは \`${command}\`）`,
    showEnd: (total: number, from: number, to: number) =>
      `（全 ${total} 字のうち ${from}〜${to} 字。ここまで）`,
    peerReply: '相手の返答',
    kind: {
      human: '人の指示',
      team: 'チームの1通',
      reply: 'あなたの返答',
      tool: 'ツールの呼び出し',
      result: 'ツールの結果',
      notice: 'Vantrel の知らせ',
      rebuild: '組み直しの冒頭',
    },
  },
  prompt: {
    lead: '（Vantrel より）この会話は長くなったので、新しい会話に組み直しました。前の会話はもうあなたのコンテキストにありません。下にあるものが、いまの正本です。Vantrel が自分の台帳（約束の台帳・割り当ての台帳）から組み立てたもので、要約ではありません。',
    memosHead:
      '## Vantrel の約束の台帳（未完了の約束と決めごと。括弧の日時は控えた時刻。済んだら `vantrel memo done <番号> "<どう済んだか>"` で閉じる）',
    memosEmpty: '（未完了の約束はありません）',
    recentHead: '## 直近の会話（そのまま。ツールの呼び出しと結果は除いています）',
    recentAsk: (who: 'human' | 'team'): string =>
      who === 'human' ? '### 人の指示' : '### チームの1通',
    recentReply: '### あなたの返答',
    recentNoReply: '（返答の本文はありません）',
    recentNone: '（直近の会話はありません）',
    history:
      '## 前の会話を引く\nこれより前のあなたの記録は、ツールの呼び出しと結果も含めて `vantrel history search "<語>"` で引けます（行番号と抜粋が返る）。1件の全文は `vantrel history show <行番号>` で読めます。上に無いことは推測せず、ここで確かめてください。',
    close:
      'この1通では、まず上の約束の台帳を見直してください。割り当ての台帳と直近の会話から済んだとはっきり分かる約束だけを `vantrel memo done <番号> "<どう済んだか>"` で閉じます（まとめて閉じるなら `vantrel memo done 3,5,7 "<どう済んだか>"`）。はっきりしない約束は開いたまま残し、人には訊きません。終わったら「組み直しを受け取りました」と閉じた番号だけを答えて、ターンを閉じてください（新しい作業は始めない）。',
  },
  row: (before: string, after: string | null) =>
    `会話を組み直しました（${before} → ${after ?? '新しい会話'}）`,
  missing: (n: number) =>
    `会話の組み直しをやめました: 組み立てた冒頭から台帳の ${n} 件が欠けていました（今の会話のまま続けます）`,
  failed: (reason: string) => `会話の組み直しで claude を起こせませんでした: ${reason}`,
}
