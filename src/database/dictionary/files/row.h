// A row of a dictionary's table, read by the names of its fields.
#pragma once
#include "database/dictionary/files/table_layout.h"
#include "database/sources/record_run.h"

namespace vr {

// What the row or the table lacks reads as 0 or empty, and Result then answers
// error::dictionaryIntegrityError.
class DictRow : public CatalogRow {
 public:
  DictRow(DictFile file, std::string_view bytes) : CatalogRow(bytes), layout_(layoutOf(file)) {}

  uint32_t Number(std::string_view field) {
    const size_t position = layout_.find(field);
    return sizeOf(position) == sizeof(uint16_t) ? Word(layout_.offsetOf(position))
                                                : Long(layout_.offsetOf(position));
  }
  using CatalogRow::Text;
  std::string Text(std::string_view field) {
    const size_t position = layout_.find(field);
    return Text(layout_.offsetOf(position), sizeOf(position));
  }

 private:
  size_t sizeOf(size_t position) const {
    return position < layout_.fields.size() ? layout_.fields[position].size : sizeof(uint32_t);
  }
  const DictTableLayout& layout_;
};

}  // namespace vr
