#!/bin/sh
# Installs the build into a temporary folder. Clients are built there with CMake and with pkg-config, and design
# and print a report with the checkout out of reach.
set -eu
build=$1
checkout=$PWD
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
fail() { echo "$1" >&2; exit 1; }

DESTDIR=$work/stage cmake --install "$build" --prefix /opt/reports >/dev/null
prefix=$work/stage/opt/reports
cp -r tests/tools/client "$work/client"
cp -r examples/orders "$work/client/orders"
plugins=$(find . -mindepth 4 -maxdepth 4 -path './plugins/*' ! -path '*/common/*' -name '*.cpp' -printf '%h\n' | sort -u | sed 's|.*/||')
cd "$work"

[ -f "$prefix/lib/libvrdsgnrt.so" ] || fail "The loader's link leads nowhere."
[ -z "$(find "$prefix" -type l -lname '/*')" ] || fail "A link leads out of the prefix."
if readelf -d "$prefix"/lib/vantrel/*.so | grep -F "$checkout"; then fail "A library looks into the checkout."; fi
for plugin in $plugins; do
  if nm -D --defined-only "$prefix/lib/vantrel/$plugin.so" | grep ' _Z'; then fail "$plugin exports its inside."; fi
done

# The public headers need no others of ours. That for hosts with windows needs the toolkit's.
(cd "$prefix/include/vantrel" && find . -name '*.h' ! -name qt.h -printf '#include "%P"\n') >headers.cpp
c++ -std=c++20 -fsyntax-only -I"$prefix/include/vantrel" headers.cpp

cmake -S client -B client/build -G Ninja -DCMAKE_PREFIX_PATH="$prefix" >/dev/null
cmake --build client/build
c++ -std=c++20 client/client.cpp -o client/by_pkg_config \
  $(PKG_CONFIG_PATH=$prefix/lib/pkgconfig pkg-config --cflags --libs vantrel-reports)

# An empty folder covers the checkout, where the system lets a process have mounts of its own. Everywhere the
# client's answer shows from where it took the library and its texts.
hidden() {
  if unshare -rm mount -t tmpfs none "$checkout" 2>/dev/null; then
    unshare -rm sh -c 'mount -t tmpfs none "$0" && exec "$@"' "$checkout" "$@"
  else
    "$@"
  fi
}
export XDG_CONFIG_HOME="$work" LC_ALL=C.UTF-8 QT_QPA_PLATFORM=offscreen
# The font library keeps some of its memory until the process ends. Only a sanitized build reads this.
echo "leak:libfontconfig" >leaks
export LSAN_OPTIONS="suppressions=$work/leaks:print_suppressions=0"
hidden client/build/demo "$work" 100 >said 2>&1 || fail "The demo said: $(cat said)"
home=$(realpath "$prefix/lib/vantrel")
expected="$home
$home/res
Not implemented.
Amount is alive
Amount is alive"
for client in client/build/client client/by_pkg_config; do
  answer=$(LD_LIBRARY_PATH=stage/opt/reports/lib hidden "$client" "$work/orders.rpt" $plugins)
  [ "$answer" = "$expected" ] || fail "$client answered: $answer"
  pdftotext "$work/orders.rpt.pdf" - | grep -q "Grand total" || fail "$client printed nothing."
  rm "$work/orders.rpt.pdf"
done

# The README's program exports the demo's report, and its lines for other data lead it to the database's new place.
code() { sed -n '/^```cpp$/,/^```$/{/^```/d;p}' "$checkout/README.md"; }
mv orders.db moved.db
code | sed -n '/^for /,$p' | sed "s|/srv/shop.db|$work/moved.db|" >moving.cpp
code | sed '/^for /,$d' | sed '/OpenReport("orders/r moving.cpp' >readme.cpp
c++ -std=c++20 readme.cpp -o readme $(PKG_CONFIG_PATH=$prefix/lib/pkgconfig pkg-config --cflags --libs vantrel-reports)
said=$(hidden ./readme) || fail "The README's program said: $said"
pdftotext brasil.pdf - | grep -q "All of Brasil" || fail "The README's program exported nothing."
