#!/usr/bin/env bash
# The library's dynamic symbols are exactly the names in exports/*.txt, and each list is sorted.
set -euo pipefail
cd "$(dirname "$0")/../exports"
for list in *.txt; do LC_ALL=C sort -cu "$list"; done
diff <(cat ./*.txt | LC_ALL=C sort) <(nm -D --defined-only "$1" | awk '{print $3}' | LC_ALL=C sort) ||
  { echo 'Left (<): listed in exports/ but not exported. Right (>): exported but not listed.'; exit 1; }
