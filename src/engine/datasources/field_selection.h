// A field as the database layers name it.
#pragma once
#include <memory>
#include <string>

#include "framework/base/object.h"

namespace vr {

class DSFieldSelection : public QMObject {
 public:
  explicit DSFieldSelection(std::string_view qualifiedName, uint32_t attribute = 0, uint16_t flags = 0)
      : fieldName(qualifiedName), attribute(attribute), flags(flags) {
    const size_t dot = qualifiedName.find('.');
    if (dot == 0 || dot == std::string_view::npos) return;
    tableAlias = qualifiedName.substr(0, dot);
    fieldName = qualifiedName.substr(dot + 1);
  }

  std::string fieldName, tableAlias;
  uint32_t attribute;  // This and `flags` mean what its creator wants them to.
  uint16_t flags;
};

class DBFieldItemBase;
// Its attribute is the field's value type, and its flags are the length.
std::unique_ptr<DSFieldSelection> DBMakeFieldSelection(const DBFieldItemBase&);

}  // namespace vr
