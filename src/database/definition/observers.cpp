#include "database/definition/observers.h"

namespace vr {

std::string DBFieldRef::GetQualifiedName() const {
  return GetTarget() ? GetTarget()->GetQualifiedName() : std::string();
}

std::string DBFieldRef::GetTableName() const {
  const std::string qualified = GetQualifiedName(), ending = "." + GetName();
  return qualified.ends_with(ending) ? qualified.substr(0, qualified.size() - ending.size()) : std::string();
}

std::string DBFieldRef::GetName() const {
  return GetTarget() ? GetTarget()->GetName() : std::string();
}

std::string DBFieldRef::GetDescription() const {
  return GetTarget() ? GetTarget()->GetDescription() : std::string();
}

FieldType DBFieldRef::GetValueType() const {
  return GetTarget() ? GetTarget()->GetValueType() : FieldType::Unknown;
}

uint16_t DBFieldRef::GetLength() const {
  return GetTarget() ? GetTarget()->GetLength() : 0;
}

std::string DBTableRef::GetTableText() const {
  return GetTarget() ? GetTarget()->GetName() : std::string();
}

std::string DBTableRef::GetDescription() const {
  return GetTarget() ? GetTarget()->GetDescription() : std::string();
}

DBFieldItemBase* DBTableRef::GetField(size_t place) const {
  const DBFieldItems fields = GetTarget() ? GetTarget()->GetFieldList() : DBFieldItems();
  return place < fields.size() ? fields[place] : nullptr;
}

bool DBTableRef::HasFields() const {
  return GetField(0) != nullptr;
}

void DBTableRef::Refresh() {
  if (GetTarget() && GetTarget()->LogOnForUse()) GetTarget()->ReleaseUse();
}

DBFieldRefs DBTableRef::GetFieldRefs() const {
  DBFieldRefs observers;
  if (!GetTarget()) return observers;
  for (DBFieldItemBase* field : GetTarget()->GetFieldList())
    observers.push_back(std::make_unique<DBFieldRef>(field));
  return observers;
}

}  // namespace vr
