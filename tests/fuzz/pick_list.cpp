// Any file is read as a pick list without harm, also into one that has values. The first byte says of which
// type they are.
#include "designer/parameters/values/pick_list.h"

#include <cstdlib>

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static constexpr FieldType kTypes[] = {FieldType::String, FieldType::Number, FieldType::Currency,
                                         FieldType::Date,   FieldType::Time,   FieldType::DateTime,
                                         FieldType::Boolean};
  if (size == 0) return 0;
  const std::string_view file(reinterpret_cast<const char*>(data) + 1, size - 1);
  CPickList list({.type = kTypes[data[0] % std::size(kTypes)]}, false);
  list.Read(file);
  const size_t count = list.values.size();
  list.Read(file);
  if (list.values.size() != count) abort();  // The same values take new places.
  list.Read(list.Write());
  return 0;
}
