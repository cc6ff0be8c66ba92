#!/bin/sh
# The functions in docs/formulas.md are those that the formula editor offers.
set -eu
offered=$(python3 tools/function_list.py)
[ "$(sed -n '/^| | functions /,$p' docs/formulas.md)" = "$offered" ] || {
  echo "docs/formulas.md must end with what tools/function_list.py prints."
  exit 1
}
