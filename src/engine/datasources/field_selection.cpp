/*
 * Copies a database field's qualified name, value type and length into a selection, whose
 * constructor splits the name.
 */
#include "engine/datasources/field_selection.h"

#include "database/definition/table_item.h"

namespace vr {

std::unique_ptr<DSFieldSelection> DBMakeFieldSelection(const DBFieldItemBase& field) {
  return std::make_unique<DSFieldSelection>(field.GetQualifiedName(), uint32_t(field.GetValueType()),
                                            field.GetLength());
}

}  // namespace vr
