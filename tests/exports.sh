#!/usr/bin/env bash
# The library's dynamic symbols are exactly the names in exports/*.txt, and each list is sorted.
set -euo pipefail
symbols=$(nm -D --defined-only "$1" | awk '{print $3}' | LC_ALL=C sort)
cd "$(dirname "$0")/../exports"
for list in *.txt; do LC_ALL=C sort -cu "$list"; done
difference=$(diff <(cat ./*.txt | LC_ALL=C sort) <(echo "$symbols") || true)
[ -z "$difference" ] && exit 0
head -n 20 <<<"$difference"
echo 'Left (<): listed in exports/ but not exported. Right (>): exported but not listed.'
exit 1
