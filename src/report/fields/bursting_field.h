// A field by whose values a report can be split. Nothing here splits one: such fields are only kept
// and saved again. When the field goes, it sends HintDeleted for itself.
//
//   332 { reference }
#pragma once
#include <memory>

#include "framework/base/object.h"
#include "report/fields/field_reference.h"

namespace vr {

class RDFieldManager;

class RDBurstingField : public QMObjectWithDependencies {
 public:
  RDFieldDefinition* GetField() const { return field_.get(); }
  // The condition under which its values compare. Only tests ask for it.
  int32_t GetOption() const { return condition_; }
  void SetField(RDFieldDefinition*);
  void EnumerateFields(FieldCollector& fields, FieldWalk walk) const { field_.EnumerateFields(fields, walk); }
  bool IsEqual(const QMObject*) const override;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode ReadTSLV(QMTSLVStream&);
  static ErrorCode LoadTSLV(QMTSLVStream&, std::unique_ptr<RDBurstingField>&);
  ErrorCode WriteArchive(QMArchive&) const;
  static ErrorCode ReadArchive(QMArchive&, RDFieldManager&, std::unique_ptr<RDBurstingField>&);

 private:
  FieldReference field_{this};
  int32_t condition_ = 0;
};

}  // namespace vr
