// How a row or column of a grid forms its groups, and what labels them.
#pragma once
#include <vector>

#include "report/objects/group_options.h"

namespace vr {

class RDFieldObject;
class RDGridGroup;

class RDGridGroupCondition : public QMObject {
 public:
  virtual RDFieldDefinition* GetConditionField() const = 0;
  virtual RDFieldDefinition* GetGroupNameField() const = 0;
  virtual void Attach(RDGridGroup&) {}  // Called when the group's number or its options have changed.
  virtual void BindLabelObject(RDFieldObject&);  // The label shows the group-name field from then on.
  virtual bool IsSubtotalSuppressed() const { return false; }
  virtual bool IsLabelSuppressed() const { return false; }
  virtual bool IsSpecifiedOrder() const { return false; }
  // Adds the formula that puts the groups in specified order, if they have one and RDGroupOptions::
  // HasCustomGroupOrder answers `customOrder`. Nothing here asks for those where it is true.
  virtual void CollectOrderField(std::vector<RDFieldDefinition*>&, bool customOrder) const {}

  virtual ErrorCode LoadTSLV(QMTSLVStream&) { return 0; }
  virtual ErrorCode StoreToArchive(QMArchive&) const { return 0; }
  virtual ErrorCode LoadFromArchive(QMArchive&, RDSection*, RDGridGroup&) { return 0; }
};

// The flags of a group's options that belong to grids. The first two are those of a report's groups.
inline constexpr size_t kSuppressSubtotalFlag = 2, kSuppressLabelFlag = 3;

//   223   the group options   224
class RDCrossTabGroupCondition : public RDGridGroupCondition {
 public:
  RDGroupOptions& GetGroupOptions() { return options_; }
  const RDGroupOptions& GetGroupOptions() const { return options_; }

  RDFieldDefinition* GetConditionField() const override { return options_.GetConditionField(); }
  RDFieldDefinition* GetGroupNameField() const override;
  void Attach(RDGridGroup&) override;
  bool IsSubtotalSuppressed() const override;
  bool IsLabelSuppressed() const override;
  bool IsSpecifiedOrder() const override;
  void CollectOrderField(std::vector<RDFieldDefinition*>&, bool customOrder) const override;

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;
  ErrorCode SerializeEx(QMArchive&) override;  // always error::notSupported
  ErrorCode StoreToArchive(QMArchive&) const override;
  ErrorCode LoadFromArchive(QMArchive&, RDSection*, RDGridGroup&) override;

 private:
  RDGroupOptions options_;
};

}  // namespace vr
