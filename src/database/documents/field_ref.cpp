#include "database/documents/field_ref.h"

#include "database/dictionary/document.h"

namespace vr {

DBInfoFieldRef DBMakeInfoFieldRef(const DictField& field) {
  return {.fullName = field.GetQualifiedName(),
          .tableId = field.GetTable() ? field.GetTable()->GetID() : 0,
          .fieldId = field.GetID(),
          .type = field.GetValueType(),
          .length = field.GetLength(),
          .description = field.GetDescription()};
}

DBInfoFieldRef DBQueryObjectRef::Describe() const {
  return target_ ? DBMakeInfoFieldRef(*target_) : remembered_;
}

void DBQueryObjectRef::Bind(DictField& field) {
  remembered_ = DBMakeInfoFieldRef(field);
  if (target_ == &field) return;
  unbind();
  target_ = &field;
  field.AddDependent(this);
  for (uint32_t i = 0; i < uses_; ++i) field.AddUse();
}

void DBQueryObjectRef::Recover(DictField& field) {
  if (!target_ && field.GetValueType() == remembered_.type && field.GetLength() == remembered_.length)
    Bind(field);
}

void DBQueryObjectRef::SetUseCount(uint32_t uses) {
  for (; target_ && uses_ < uses; ++uses_) target_->AddUse();
  for (; target_ && uses_ > uses; --uses_) target_->ReleaseUse();
  uses_ = uses;
}

void DBQueryObjectRef::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (hint == HintDeleted && source == target_) target_ = nullptr;
}

void DBQueryObjectRef::unbind() {
  DictField* field = std::exchange(target_, nullptr);
  if (!field) return;
  field->RemoveDependent(this);
  for (uint32_t i = 0; i < uses_; ++i) field->ReleaseUse();
}

}  // namespace vr
