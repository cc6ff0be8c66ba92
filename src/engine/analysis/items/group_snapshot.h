// A group's options as they were when records were read.
//
//   27 { has area pair, its index }   the options   28
#pragma once
#include "engine/analysis/items/compiled_copy.h"
#include "report/objects/group_options.h"

namespace vr {

class ChangedFormulas;

class DSGroupOptionsSnapshot : public QMObject {
 public:
  DSGroupOptionsSnapshot() = default;
  explicit DSGroupOptionsSnapshot(const RDGroupOptions&);

  const RDGroupOptions& GetOptions() const { return options_; }  // a copy; GetLinkedOwner is the group's
  bool IsChanged(const RDGroupOptions&, const ChangedFormulas&) const;
  bool IsTopNChanged(const RDGroupOptions&) const;
  bool IsGroupNameFormulaChanged(const RDGroupOptions&, const ChangedFormulas&) const;
  // What became of the order that discards the others.
  enum class KeptOrder { Same, Lost, Changed };
  KeptOrder CompareSpecifiedOrder(const RDGroupOptions&, const ChangedFormulas&) const;

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&);

 private:
  RDGroupOptions options_;
  CompiledCopy firstFormula_, groupNameFormula_;
};

}  // namespace vr
