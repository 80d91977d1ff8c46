import { VERBS } from '../../../shared/team/verbs'

/**
 * The `vantrel` command. Words are any text, so each goes through an encoder; curl's own settings
 * and proxies are left out, as they would lead the call elsewhere.
 */
export function teamShim(): string {
  const rows = Object.entries(VERBS)
  const withText = rows.flatMap(([verb, { text }]) => (text ? verb : []))
  const withInput = rows.flatMap(([verb, { input = [] }]) => input.map(sub => `${verb}:${sub}`))
  return `#!/bin/sh
# Vantrel writes this file anew at every start.
if [ -z "$VANTREL_SOCKET" ] || [ -z "$VANTREL_SESSION_TOKEN" ]; then
  echo 'vantrel: only the sessions of Vantrel can use this command' >&2
  exit 2
fi
# Texts are encoded byte by byte.
LC_ALL=C
export LC_ALL
encode() {
  encoded=$1
  case $1 in
    *[!0-9A-Za-z_-]*)
      encoded=$(printf %s "$1" | od -An -v -tx1 | tr -cd 0-9a-f | sed 's/../%&/g')
      ;;
  esac
}

verb=\${1:-help}
[ $# -eq 0 ] || shift
to=
case $verb in
  ${withText.join(' | ')}) ;;
  *)
    to=$1
    [ $# -eq 0 ] || shift
    ;;
esac

words=$*
set -- --data-urlencode "q=$words"
case $verb:$to in
  ${withInput.join(' | ')})
    set -- "$@" --data-urlencode body@-
    exec 4<&0
    ;;
  *) exec 4</dev/null ;;
esac

encode "$verb"
address=http://vantrel/$encoded
encode "$to"
# In /tmp another user may have put a socket there first, to listen and to answer.
if [ ! -O "$VANTREL_SOCKET" ]; then
  echo 'vantrel: no answer from Vantrel' >&2
  exit 1
fi
# The token comes through a pipe: every user of this computer can read command lines.
printf 'x-vantrel-token: %s\\n' "$VANTREL_SESSION_TOKEN" |
  curl -q --silent --fail-with-body --noproxy '*' --path-as-is --max-time 130 \\
    --unix-socket "$VANTREL_SOCKET" -H @/dev/fd/3 "$@" "$address?to=$encoded" 3<&0 <&4 4<&-
case $? in
  0) ;;
  # Refused; the reason is printed.
  22) exit 1 ;;
  *)
    echo 'vantrel: no answer from Vantrel' >&2
    exit 1
    ;;
esac
`
}
