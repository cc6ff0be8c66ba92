// A field as the database layers name it. Nothing makes one yet: a DBChangeListener tells reports of fields.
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
  uint32_t attribute;  // DBMakeFieldSelection puts the field's value type here,
  uint16_t flags;      // and its length here.
};

class DBFieldItemBase;
std::unique_ptr<DSFieldSelection> DBMakeFieldSelection(const DBFieldItemBase&);

}  // namespace vr
