// The fields that the text of a formula or of an SQL expression names. Its holder hears of their changes.
#pragma once
#include <span>
#include <vector>

#include "report/fields/field_reference.h"

namespace vr {

class NamedFields {
 public:
  explicit NamedFields(QMObject& holder) : holder_(holder) {}

  // The new ones are counted before the old ones are released. Nulls are left out.
  void Set(std::span<RDFieldDefinition* const>, CountedAs);
  void Clear() { Set({}, CountedAs::Nothing); }
  void Remove(const QMObject* field);  // Removes the field wherever it stands.
  bool Contains(const QMObject* field) const;
  std::vector<RDFieldDefinition*> Get() const;

 private:
  QMObject& holder_;
  std::vector<FieldReference> references_;
};

}  // namespace vr
