// A group's options as they were when records were read.
//
//   27 { whether it is a group of the report, [the index of its area pair] }   the options   28
#pragma once
#include "engine/analysis/items/compiled_copy.h"
#include "report/objects/group_options.h"

namespace vr {

class ChangedFormulas;

class DSGroupOptionsSnapshot : public QMObject {
 public:
  DSGroupOptionsSnapshot() = default;  // Makes an empty object, to be filled by reading.
  explicit DSGroupOptionsSnapshot(const RDGroupOptions&);

  // A copy, whose GetLinkedOwner is the group's.
  const RDGroupOptions& GetOptions() const { return options_; }
  // Whether the group has other members now, or its named groups are others.
  bool IsChanged(const RDGroupOptions& now, const ChangedFormulas&) const;
  bool IsTopNChanged(const RDGroupOptions& now) const;
  bool IsGroupNameFormulaChanged(const RDGroupOptions& now, const ChangedFormulas&) const;
  // What became of a specified order that discards the groups which it does not name.
  enum class KeptOrder { Same, Lost, Changed };
  KeptOrder CompareSpecifiedOrder(const RDGroupOptions& now, const ChangedFormulas&) const;

  // A loaded snapshot compares with its formulas as they are when it is loaded.
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&);
  ErrorCode SerializeEx(QMArchive&) override;  // Reads the older form, which is never written.

 private:
  void takeCompiledForms();
  bool hasOtherMembers(const RDGroupOptions& now, const ChangedFormulas&) const;

  RDGroupOptions options_{nullptr, 0, vrAscendingOrder, CountedAs::Hold};
  CompiledCopy orderFormula_, nameFormula_;
};

}  // namespace vr
