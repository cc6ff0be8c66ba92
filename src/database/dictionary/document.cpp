/*
 * Gives dictionary fields, tables, links and documents the behaviour that rests only on their
 * virtual methods. A field definition registers with its field as a dependent, passes its use on
 * to it, and goes when the field announces its deletion. Links compare their from-fields with the
 * keys of the target indexes, and a document turns a link in its working form into a description
 * for its own AddLink.
 */
#include "database/dictionary/document.h"

#include "database/sources/table_source.h"
#include "report/fields/field_lists.h"

namespace vr {

std::string DictField::GetQualifiedName() const {
  return GetTable() ? GetTable()->GetName() + "." + GetName() : GetName();
}

DictFieldDefinition::DictFieldDefinition(RDFieldManagerBase* owner, DictField& field)
    : RDFieldDefinition(owner), field_(field) {
  SetTypeAndLength(field.GetValueType(), field.GetLength());
  setFirstName(field.GetQualifiedName());
  field.AddDependent(this);
}

DictFieldDefinition::~DictFieldDefinition() {
  field_.RemoveDependent(this);
}

EvaluationLevel DictFieldDefinition::GetEvaluationLevel() const {
  return field_.IsWhileReadingRecords() ? EvaluationLevel::WhileReading : EvaluationLevel::None;
}

void DictFieldDefinition::AddUse() {
  // Asked before the base class counts, so that only the step from 0 to 1 reaches the field.
  // ReleaseUse mirrors this: with three users, the field hears of the first AddUse and the last
  // ReleaseUse.
  if (!IsUsed()) field_.AddUse();
  RDFieldDefinition::AddUse();
}

void DictFieldDefinition::ReleaseUse() {
  if (GetUseCount() == 1) field_.ReleaseUse();
  RDFieldDefinition::ReleaseUse();
}

void DictFieldDefinition::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) {
  // The destructor still calls RemoveDependent on the field, so the field must announce its
  // deletion while its base part exists. Nothing may touch this object after the call.
  if (hint == HintDeleted && source == &field_) GetOwner()->RemoveField(*this);  // That deletes it.
}

DictField* DictTable::FindFieldByName(std::string_view name) const {
  for (size_t i = 0; i < GetFieldCount(); ++i)
    if (GetField(i).GetName() == name) return &GetField(i);
  return nullptr;
}

// The fields stay when the table closes again.
DBFieldItems DictTable::GetFieldList() {
  DBFieldItems fields;
  if (!Open()) return fields;
  for (size_t i = 0; i < GetFieldCount(); ++i) fields.push_back(&GetField(i));
  Close();
  return fields;
}

std::vector<DBTableField*> DictLink::GetToKeyFields() const {
  std::vector<DBTableField*> keys;
  for (const DBTableIndex* index : GetToIndexArray())
    for (DBTableField* key : index->GetPhysIndexInfo().keyFields)
      if (keys.size() < GetFromFieldArray().size()) keys.push_back(key);
  return keys;
}

uint32_t DictLink::GetFromLength() const {
  uint32_t length = 0;
  for (const DictField* field : GetFromFieldArray()) length += field->GetLength();
  return length;
}

uint32_t DictLink::GetToKeyLength() const {
  uint32_t length = 0;
  for (const DBTableIndex* index : GetToIndexArray()) length += index->GetKeyLength();
  return length;
}

bool DictLink::IsKeyMatch() const {
  // Lengths are in bytes: from-fields of 4 and 10 match keys that total 14. Uniqueness is asked of
  // the first index only.
  const auto indexes = GetToIndexArray();
  return !indexes.empty() && indexes.front()->GetPhysIndexInfo().unique &&
         GetFromLength() == GetToKeyLength();
}

void DictDocument::AddTableLink(const DBTableLink& link, std::span<const uint16_t> indexNumbers) {
  // The casts are to references, so a table or field of another kind throws std::bad_cast.
  DictLinkDescription made{.from = &dynamic_cast<DictTable&>(*link.fromTable),
                           .to = &dynamic_cast<DictTable&>(*link.toTable),
                           .lookupType = link.lookupType,
                           .partialMatch = link.partialMatch,
                           .joinType = link.joinType};
  for (DBFieldItemBase* field : link.fromFields) made.fromFields.push_back(&dynamic_cast<DictField&>(*field));
  const DBTableSource* target = made.to->GetPhysicalTable();
  // Numbers beyond the target's indexes are passed over: of 0 and 5, a table with three indexes
  // keeps 0. Without a physical table the link gets no indexes.
  for (uint16_t number : indexNumbers)
    if (target && number < target->GetIndexCount()) made.toIndexes.push_back(&target->GetIndex(number));
  AddLink(made);
}

}  // namespace vr
