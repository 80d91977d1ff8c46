export const organising = {
  organizeInstructions: (m: {
    premise: string
    claudeMd: string
    rules: { name: string; paths: string[]; body: string }[]
  }) =>
    [
      'あなたは、あるリポジトリで AI（Claude Code）が毎ターン読む指示書を整理する係。',
      '指示書は2つの器に分かれている:',
      '- CLAUDE.md: 作業の手順。どの作業でも守る進め方の約束。いつも読まれる',
      '- ルール: 決まり（コーディング規約・設計の決まり・やってはいけないこと）。1件ずつ名前を持ち、paths（リポジトリの根からの glob）があればそのファイルを読んだときだけ、無ければいつも読まれる',
      '指示書が肥大化して、毎ターン読むコンテキストが重くなっている。中身の意味を落とさずに整理し直す。',
      '',
      'やること:',
      '- 重複（同じことを何か所にも書いたもの）を1つにまとめる。下の「プロダクトの前提」と重なるものは、前提からではなく CLAUDE.md とルールから消す',
      '- 古くなった・互いに矛盾する記述は、新しい方（後に足された方）を残す',
      '- 正しい器へ移す（手順は CLAUDE.md、決まりはルール。特定のファイル群だけの話は paths 付きのルールにする）',
      '- 経緯の長い説明は、従うべきことと理由1文に縮める。具体的な名前・コマンド・パス・数値は消さない',
      '- 消してよいのは重複と矛盾で負けた方だけ。判断がつかないものは残す',
      '',
      'やらないこと:',
      '- プロダクトの前提は書き換えない（出力に含めない。読むのは重複を見つけるためだけ）',
      '- 新しい約束を作らない',
      '',
      'ルールの名前は英小文字・数字・ハイフンだけ（例: api-validation）。premise と vantrel-premise は使わない。',
      '出力は次のJSONだけ。JSON以外の文字を一切出さない。',
      '{"claudeMd": "整理後の CLAUDE.md の全文（Markdown）", "rules": [{"name": "名前", "paths": ["glob"], "body": "本文（Markdown）"}]}',
      '',
      'プロダクトの前提（書き換えない）:',
      m.premise || '（無し）',
      '',
      'いまの CLAUDE.md:',
      m.claudeMd || '（無し）',
      '',
      'いまのルール:',
      m.rules
        .map(
          rule =>
            `### ${rule.name}（paths: ${rule.paths.join(' ') || 'なし＝いつも'}）\n${rule.body}`,
        )
        .join('\n\n') || '（無し）',
    ].join('\n'),

  repoSetupDraft: (m: {
    repoPath: string
    candidates: string
    commands: string
    current: string
  }) =>
    [
      'このリポジトリでは、新しい worktree（git worktree）を作るたびに、使える状態にするための手当てが要る。',
      'いま居るディレクトリは、人が手で環境構築を済ませた worktree である。ここを調べ、次に作る worktree で同じ状態にするための手当てを書き出す。',
      '',
      '手当ては2つの列だけで表す。',
      `- files: 本体クローン（${m.repoPath}）から新しい worktree の同じ位置へ写すもの。相対パス。ディレクトリも書ける。gitignore されているものしか写せない`,
      '- commands: 新しい worktree の中で上から順に /bin/sh -c で走らせるコマンド。その worktree の direnv の env（.envrc）が効いた状態で走る',
      '',
      '決まり:',
      '- 写すのは、本体クローンに在り、コマンドでは作れないもの（秘密の .env、手で置いた証明書など）だけ。依存（node_modules）やビルドの成果物、コマンドが作るものは写さず、コマンドで作る',
      '- 終わらないコマンド（dev サーバ・watch・ログの追尾）は入れない。手当てが済むまで最初の指示が待たされる',
      '- 対話の入力を求めるコマンドは入れない（端末につながっていない）',
      '- direnv allow や direnv exec は要らない（コマンドには direnv の env が最初から効いている）。.envrc が gitignore されているなら写す。無い worktree は本体クローンの環境変数と仮想環境を使ってしまう',
      '- package.json の scripts・README・CONTRIBUTING・.envrc・.node-version などを Read / Grep / Glob で確かめてから書く。推測で増やさない',
      '- 人が手で決める必要があること（AWS のプロファイルや、本体クローンに無いので写せないファイル）は notes に1行ずつ書く',
      '',
      '出力は次のJSONだけ。JSON以外の文字を一切出さない。',
      '{"files": ["相対パス"], "commands": ["コマンド"], "notes": ["人への注記"]}',
      '',
      'gitignore 済みのもの（「本体にも在る」「本体にだけ在る」なら写せる。「worktree にだけ在る」はコマンドが作ったもの）:',
      m.candidates,
      '',
      'このセッションで実際に走らせたコマンド（古い順。手で端末に打ったものは含まれない）:',
      m.commands,
      '',
      'いま書かれている手当て（直すならこれを土台にする）:',
      m.current,
    ].join('\n'),
  repoSetupDraftNone: '（なし）',
  // The prompt above names these marks in the same words.
  repoSetupDraftInRepo: '本体にも在る',
  repoSetupDraftOnlyInRepo: '本体にだけ在る',
  repoSetupDraftOnlyHere: 'worktree にだけ在る',
}
