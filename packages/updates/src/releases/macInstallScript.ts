/**
 * Puts a downloaded application in the place of the running one, once that has ended, and opens it. It is given the
 * process to wait for, the archive and the application's folder. Whatever fails, an application stands there afterwards.
 */
export const MAC_INSTALL_SCRIPT = `#!/bin/sh
pid="$1"
archive="$2"
bundle="$3"
work="$(dirname "$archive")/unpacked"

tries=0
while kill -0 "$pid" 2>/dev/null && [ "$tries" -lt 120 ]; do
  sleep 0.5
  tries=$((tries + 1))
done

if ! rm -rf "$work" || ! mkdir -p "$work"; then
  open "$bundle"
  exit 1
fi

if ditto -x -k "$archive" "$work"; then
  new="$(find "$work" -maxdepth 2 -type d -name '*.app' | head -n 1)"
  if [ -n "$new" ]; then
    rm -rf "$bundle.old"
    if mv "$bundle" "$bundle.old" && mv "$new" "$bundle"; then
      rm -rf "$bundle.old"
    elif [ -e "$bundle.old" ] && [ ! -e "$bundle" ]; then
      mv "$bundle.old" "$bundle"
    fi
  fi
fi

xattr -dr com.apple.quarantine "$bundle" 2>/dev/null
rm -rf "$work"
open "$bundle"
`
