#include "report/fields/named_fields.h"

#include <algorithm>

namespace vr {

// A release may come back to the holder as a hint, so the list is always whole before anything is released.
void NamedFields::Set(std::span<RDFieldDefinition* const> fields, CountedAs as) {
  std::vector<FieldReference> others;
  others.reserve(fields.size());
  for (RDFieldDefinition* field : fields)
    if (field) others.emplace_back(&holder_, field, as);
  references_.swap(others);
}

void NamedFields::Remove(const QMObject* field) {
  std::vector<FieldReference> before = std::exchange(references_, {});
  for (FieldReference& reference : before)
    if (!reference.Is(field)) references_.push_back(std::move(reference));
}

bool NamedFields::Contains(const QMObject* field) const {
  return std::ranges::any_of(references_, [&](const FieldReference& named) { return named.Is(field); });
}

std::vector<RDFieldDefinition*> NamedFields::Get() const {
  std::vector<RDFieldDefinition*> fields;
  fields.reserve(references_.size());
  for (const FieldReference& reference : references_)
    if (reference) fields.push_back(reference.get());
  return fields;
}

}  // namespace vr
