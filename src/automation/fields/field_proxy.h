// What clients can ask of every field of a report. The proxy of each kind derives from it, and its faces find
// the shared slots here:
//
//   class RDFormulaFieldDefinitionProxy
//       : public Faces<RDFormulaFieldDefinitionProxy, FieldProxyOf<RDFormulaFieldDefinition>,
//                      IFormulaFieldDefinition, IFieldDefinition> { ... };
#pragma once
#include "automation/served/served.h"
#include "platform/com/variant.h"
#include "report/fields/field_definition.h"
#include "served/IFieldDefinition.h"
#include "values/record_position.h"

namespace vr {

class RDFieldDefinitionProxy : public ServedProxy {
 public:
  explicit RDFieldDefinitionProxy(QMObjectWithProxy& object) : ServedProxy(object) {}

  VRFieldKind Kind() const;
  VRFieldValueType ValueType() const;
  int16_t NumberOfBytes() const { return int16_t(field().GetLength()); }
  std::string Name() const { return field().GetFormulaReference(); }
  int32_t UseCount() const;

  // A field has values only while a client handles an event of formatting. Empty otherwise, and for memos,
  // pictures and fields without a use.
  Result<Variant> Value() const { return valueAt(RecordSlot::Current); }
  Result<Variant> PreviousValue() const { return valueAt(RecordSlot::Previous); }
  Result<Variant> NextValue() const { return valueAt(RecordSlot::Next); }

 protected:
  RDFieldDefinition& field() const { return static_cast<RDFieldDefinition&>(engineObjectOf(*this)); }

 private:
  Result<Variant> valueAt(RecordSlot) const;
};
template <class T>
using FieldProxyOf = ProxyOf<T, RDFieldDefinitionProxy>;

}  // namespace vr
