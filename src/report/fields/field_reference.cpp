#include "report/fields/field_reference.h"

#include "report/fields/field_manager.h"

namespace vr {

void FieldReference::link(RDFieldDefinition& field) {
  field_ = &field;
  next_ = std::exchange(field.references_, this);
  if (next_) next_->previous_ = this;
}

void FieldReference::unlink() {
  (previous_ ? previous_->next_ : field_->references_) = next_;
  if (next_) next_->previous_ = previous_;
  field_ = nullptr;
  previous_ = next_ = nullptr;
}

void FieldReference::take(FieldReference& other) {
  dependent_ = other.dependent_;
  as_ = other.as_;
  if (RDFieldDefinition* field = other.field_) {
    other.unlink();
    link(*field);
  }
}

FieldReference& FieldReference::operator=(FieldReference&& other) noexcept {
  if (this != &other) {
    FieldReference old(std::move(*this));
    take(other);
  }
  return *this;
}

void FieldReference::Set(RDFieldDefinition* field) {
  if (field == field_) return;
  if (field) {
    FieldReference old(std::move(*this));
    link(*field);
    if (as_ == CountedAs::Use) field->AddUse();
    if (as_ == CountedAs::Hold) field->AddHold();
    // Counting sends notices, and whoever hears them may have set this reference anew.
    if (dependent_ && field_ == field) field->AddDependent(dependent_);
    return;
  }
  RDFieldDefinition& old = *field_;
  unlink();
  if (dependent_) old.RemoveDependent(dependent_);
  if (as_ == CountedAs::Use)
    old.ReleaseUse();
  else if (as_ == CountedAs::Hold)
    old.ReleaseHold();
}

bool FieldReference::Is(const QMObject* source) const {
  return field_ && field_ == source;
}

void FieldReference::EnumerateFields(FieldCollector& fields, FieldWalk walk) const {
  if (field_) field_->EnumerateFields(fields, walk);
}

ErrorCode FieldReference::Save(QMTSLVStream& stream) const {
  RDFieldManager* manager = fieldManagerOf(stream);
  return manager ? manager->SaveFieldReferenceTSLV(field_, stream) : QMSetError(error::notSupported);
}

ErrorCode FieldReference::Load(QMTSLVStream& stream) {
  RDFieldManager* manager = fieldManagerOf(stream);
  if (!manager) return QMSetError(error::notSupported);
  RDFieldDefinition* field = nullptr;
  if (auto e = manager->LoadFieldReferenceTSLV(field, stream)) return e;
  Set(field);
  return 0;
}

}  // namespace vr
