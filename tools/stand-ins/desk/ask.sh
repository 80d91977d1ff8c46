# To be read by a stand-in's script: where a desk answers for it, that ends here.
if [ -n "$STANDIN_DESK" ] && { exec 3<>"/dev/tcp/127.0.0.1/$STANDIN_DESK"; } 2>/dev/null; then
  echo "${0##*/} $$" >&3
  read -r code out err <&3
  if [ "$code" = input ]; then
    cat 3>&- >"/dev/tcp/127.0.0.1/$out"
    read -r code out err <&3
  fi
  if [ -n "$code" ]; then
    # The lengths are in bytes.
    LC_ALL=C
    IFS= read -r -N "$out" text <&3
    printf %s "$text"
    IFS= read -r -N "$err" text <&3
    printf %s "$text" >&2
    exit "$code"
  fi
  exec 3>&-
fi
