#pragma once
#include "automation/served/arguments.h"
#include "formula/host.h"

namespace vr {

// A field that a client gives as an object, or as a formula writes it: "{Orders.Amount}", "Sum ({@Net})".
// Finding it by its text counts a use, which the argument gives back when the call ends: then a field that
// the text has made goes, unless the call uses it. Without such a field in the report, E_INVALIDARG ends the
// call. Also called ResolveItemArgument.
class FieldArgument {
 public:
  FieldArgument(ServedBody& body, const VARIANT& given) : FieldArgument(body.document(), given) {}
  FieldArgument(RDReportDocument*, const VARIANT& given);
  FieldArgument(const FieldArgument&) = delete;
  ~FieldArgument();

  RDFieldDefinition& operator*() const { return *field_; }
  RDFieldDefinition* operator->() const { return field_; }
  RDFieldDefinition* get() const { return field_; }
  template <class T>
  T* as() const {  // null for a field of another class
    return dynamic_cast<T*>(field_);
  }

 private:
  FLFieldRef use_;
  RDFieldDefinition* field_;
  bool isUnusedSummary_ = false;  // The summary was there before, without a use.
};

}  // namespace vr
