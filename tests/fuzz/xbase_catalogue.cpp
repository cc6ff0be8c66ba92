// Any text is read as a catalogue of xBase tables without harm. What it lists can be written down and read
// again.
#include <cstdlib>

#include "plugins/database/x2ctxbse/catalogue.h"

using namespace vr::xbase;

static std::optional<std::vector<ListedTable>> tablesIn(std::string text) {
  SourceFile file("/fuzz/shop.ddf", std::move(text));
  try {
    return readCatalogue(file);
  } catch (const Failure&) {
    return {};
  }
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const auto tables = tablesIn({reinterpret_cast<const char*>(data), size});
  if (!tables) return 0;
  std::string text = "[xBase tables]\n";
  for (const ListedTable& table : *tables) text += table.name + " = " + table.path + "\n";
  const auto again = tablesIn(text);
  if (!again || again->size() != tables->size()) abort();
  for (size_t i = 0; i < tables->size(); ++i)
    if ((*again)[i].name != (*tables)[i].name || (*again)[i].path != (*tables)[i].path) abort();
  return 0;
}
