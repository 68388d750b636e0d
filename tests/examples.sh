#!/usr/bin/env bash
# The examples at the head of the public headers compile as C and run: the indented paragraphs with a semicolon in a
# header's first comment, one after the other, as the body of main.   tests/examples.sh LIBRARY [COMPILER FLAG ...]
set -euo pipefail
library=$(realpath "$(dirname "$1")")
shift
cd "$(dirname "$0")/../include"
work=$(mktemp -d)
trap 'rm -r "$work"' EXIT
failed=0
for header in zyn/*.h; do
  code=$(sed '/\*\//q' "$header" | awk 'BEGIN { RS = "" } /^       / && /;/')
  [ -z "$code" ] && continue
  printf '#include <stddef.h>\n#include "%s"\nint main(void)\n{\n%s\nreturn 0;\n}\n' "$header" "$code" >"$work/example.c"
  if ! cc "$@" -std=c99 -Wall -Wextra -Werror -I. "$work/example.c" -L"$library" -lzyn -Wl,-rpath,"$library" \
    -o "$work/example" || ! "$work/example"; then
    echo "The example in $header fails."
    failed=1
  fi
done
exit $failed
