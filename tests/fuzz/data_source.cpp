// Any text is read as a data source of the explorer without harm. What is written of it reads as the same.
#include <cstdlib>

#include "designer/database/explorer/data_source_file.h"
#include "designer/database/explorer/node.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const auto source = ReadDataSource({reinterpret_cast<const char*>(data), size});
  if (!source) return 0;
  const std::optional<std::string> written = WriteDataSource(*source);
  if (!written) return 0;
  const auto again = ReadDataSource(*written);
  if (!again || again->GetName() != source->GetName() || WriteDataSource(*again) != written) abort();
  return 0;
}
