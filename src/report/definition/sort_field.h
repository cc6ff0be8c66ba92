// A key by which records or groups are ordered. When its field goes, it sends HintDeleted for itself.
//
//   41 { reference, direction }
#pragma once
#include "framework/objects/proxy.h"
#include "model/enums.h"
#include "report/fields/field_reference.h"

namespace vr {

class RDFieldManager;

class RDSortField : public QMObjectWithProxy {
 public:
  explicit RDSortField(RDFieldDefinition* field = nullptr, VRSortDirection direction = vrAscendingOrder,
                       CountedAs as = CountedAs::Use)
      : field_(this, field, as), direction_(direction) {}
  RDSortField(const RDSortField& other, CountedAs as = CountedAs::Use)
      : RDSortField(other.GetField(), other.direction_, as) {}

  RDFieldDefinition* GetField() const { return field_.get(); }
  void SetField(RDFieldDefinition* field) { field_.Set(field); }
  VRSortDirection GetDirection() const { return direction_; }
  void SetDirection(VRSortDirection direction) { direction_ = direction; }
  QMDocBase* GetDocument() const override;
  bool IsEqual(const QMObject*) const override;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode ReadTSLV(QMTSLVStream&);
  static ErrorCode LoadTSLV(QMTSLVStream&, std::unique_ptr<RDSortField>&);
  ErrorCode SerializeEx(QMArchive&) override;  // Reads the older form, which is never written.
  // Writes or reads it with the place of its field in this report's lists.
  ErrorCode SerializeByReference(QMArchive&);
  // Writes it with a description of its field, by which any report finds or makes that.
  ErrorCode Write(QMArchive&) const;
  static ErrorCode Read(QMArchive&, RDFieldManager&, std::unique_ptr<RDSortField>&);

 protected:
  Kept<QMProxy> CreateProxy() override;

 private:
  FieldReference field_;
  VRSortDirection direction_;
};

}  // namespace vr
