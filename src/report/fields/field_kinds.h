// What differs between the kinds of fields in lists, names and records.
#pragma once
#include <array>

#include "report/fields/field_definition.h"

namespace vr {

// Makes a field for the manager and reads the record that comes next.
using FieldLoader = ErrorCode (*)(QMTSLVStream&, RDFieldManager&, DeferredFieldReferences*,
                                  std::unique_ptr<RDFieldDefinition>&);

struct FieldKindRow {
  FieldKind kind;
  char prefix;                  // Names begin with this; 0 if they have no prefix.
  uint16_t record, descriptor;  // tags; 0: none
  ErrorCode failed;             // The error when such a field cannot be made.
  FieldLoader load;
};
extern const std::array<FieldKindRow, kFieldKindCount> kFieldKinds;  // in the order in which they are stored
const FieldKindRow* fieldKindRow(FieldKind);                         // null for a number that is no kind

inline ErrorCode readField(std::unique_ptr<RDFieldDefinition> made, QMTSLVStream& stream,
                           DeferredFieldReferences* deferred, std::unique_ptr<RDFieldDefinition>& field) {
  if (auto e = made->ReadTSLV(stream, deferred)) return e;
  field = std::move(made);
  return 0;
}
template <class T>
ErrorCode loadField(QMTSLVStream& stream, RDFieldManager& owner, DeferredFieldReferences* deferred,
                    std::unique_ptr<RDFieldDefinition>& field) {
  return readField(std::make_unique<T>(&owner), stream, deferred, field);
}

// Names that are the same but for their letter case have the same key, whatever the process's locale.
std::string fieldNameKey(std::string_view);
bool sameFieldName(std::string_view, std::string_view);

// A formula of such a kind belongs to one format, group, running total or alert. Its name is only a label.
bool isAnonymousFormulaKind(FLFormulaKind);

}  // namespace vr
