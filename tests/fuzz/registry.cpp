// Any text is read without harm, and what was read survives being written and read again.
#include <cstdlib>

#include "platform/system/registry_file.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  std::vector<std::string> faults, again;
  RegistryTree tree = readRegistry({reinterpret_cast<const char*>(data), size}, "file", faults);
  std::string written = writeRegistry(tree);
  RegistryTree second = readRegistry(written, "file", again);
  if (writeRegistry(second) != written || again.size() != faults.size()) abort();
  for (auto& [path, key] : tree.keys)
    for (auto& entry : key.entries)
      if (entry.value && second.find(path)->find(entry.name)->value != entry.value) abort();
  return 0;
}
