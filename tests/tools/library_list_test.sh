#!/bin/sh
# docs/architecture.md tells of each library that is loaded what it is for.
set -eu
missing=0
for folder in plugins/*/*/; do
  name=$(basename "$folder")
  if [ "$name" != common ] && ! grep -q "\`$name\`" docs/architecture.md; then
    echo "docs/architecture.md doesn't list $folder"
    missing=1
  fi
done
exit $missing
