#!/bin/sh
# Which includes the build refuses: each case is a checkout of one file with one include.
set -eu
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
status=0
while read -r expected file target; do
  rm -rf "$work/checkout"
  mkdir -p "$work/checkout/$(dirname "$file")"
  echo "#include \"$target\"" >"$work/checkout/$file"
  if said=$(python3 tools/layers.py "$work/checkout" 2>&1); then
    outcome=allowed
  else
    case $said in
      "$file:1: "*": $target") outcome=refused ;;
      *) outcome="answered with $said" ;;
    esac
  fi
  [ "$outcome" = "$expected" ] || { echo "$file includes $target: $outcome"; status=1; }
done <<CASES
allowed  src/report/fields/a.cpp          formula/host.h
refused  src/formula/run/a.cpp            report/fields/field_manager.h
refused  src/formula/run/a.cpp            ../../report/fields/field_manager.h
refused  src/unknown/a.cpp                platform/base/text.h
allowed  src/platform/window/a.cpp        QWidget
refused  src/platform/window/a.h          QWidget
refused  src/database/a.cpp               plugins/database/common/a.h
refused  src/database/drivers/a_api.h     report/fields/field_manager.h
allowed  plugins/export/one/a.cpp         framework/base/text.h
allowed  plugins/export/one/a.cpp         database/drivers/driver_api.h
allowed  plugins/export/one/a.cpp         plugins/export/one/a.h
allowed  plugins/export/one/a.cpp         plugins/database/common/sql/a.h
refused  plugins/export/one/a.cpp         plugins/export/two/a.h
refused  plugins/export/one/a.cpp         engine/totals/totaller.h
refused  plugins/export/one/a.cpp         src/engine/totals/totaller.h
refused  plugins/export/one/a.cpp         QWidget
allowed  examples/one/a.cpp               client/Report.h
allowed  examples/one/a.cpp               output/content/page_reader_api.h
refused  examples/one/a.cpp               report/fields/field_manager.h
refused  examples/one/a.cpp               support/test_report.h
CASES

# Two classes may have one name only where each is local to its file.
classes() {
  rm -rf "$work/checkout"
  mkdir -p "$work/checkout/src/report"
  printf '%s {\nstruct Twin {};\n}  // namespace\n' "$1" |
    tee "$work/checkout/src/report/a.cpp" >"$work/checkout/src/report/b.cpp"
  python3 tools/layers.py "$work/checkout" 2>&1 || true
}
[ "$(classes 'namespace vr')" = "src/report/b.cpp: vr::Twin is defined in src/report/a.cpp too" ] &&
  [ -z "$(classes namespace)" ] || { echo "Classes of one name are judged wrongly."; status=1; }
exit $status
