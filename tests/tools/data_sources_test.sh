#!/bin/sh
# Each database that the SQL driver reads can be chosen and exported to, and is named where users look for it.
set -eu
sql=plugins/database/common/sql
missing=0
require() {
  if ! grep -q "$1" "$2"; then
    echo "$2 has no $1"
    missing=1
  fi
}
grep -o 'k[A-Za-z]*Driver\[\] = "[^"]*"' $sql/data_source.h | tr -d '[]="' | while read -r constant name; do
  for file in $sql/session.cpp plugins/database/odbccp32/create_data_source.cpp plugins/export/k7modbc/k7modbc.cpp; do
    require "$constant" "$file"
  done
  for file in README.md docs/architecture.md docs/cubes.md docs/databases.md; do require "$name" "$file"; done
  require "sqlUnknownBackEnd.*$name" res/strings/sql-driver.res
  [ $missing = 0 ]
done
