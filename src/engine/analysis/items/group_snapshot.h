// A group's options as they were when records were read.
//
//   27 { whether it is a group of the report, [the place of its pair] }   the options   28
#pragma once
#include "engine/analysis/items/compiled_copy.h"
#include "report/objects/group_options.h"

namespace vr {

class ChangedFormulas;

class DSGroupOptionsSnapshot : public QMObject {
 public:
  DSGroupOptionsSnapshot() = default;  // Makes an empty one, to be filled by reading.
  explicit DSGroupOptionsSnapshot(const RDGroupOptions&);

  const RDGroupOptions& GetOptions() const { return options_; }  // a copy; GetLinkedOwner is the group's
  // Whether the group has other members now, or its named groups are others.
  bool IsChanged(const RDGroupOptions& now, const ChangedFormulas&) const;
  bool IsTopNChanged(const RDGroupOptions& now) const;
  bool IsGroupNameFormulaChanged(const RDGroupOptions& now, const ChangedFormulas&) const;
  // What became of the order that discards the others.
  enum class KeptOrder { Same, Lost, Changed };
  KeptOrder CompareSpecifiedOrder(const RDGroupOptions& now, const ChangedFormulas&) const;

  // What is loaded has the formulas as they are then.
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&);
  ErrorCode SerializeEx(QMArchive&) override;  // Reads the older form, which is never written.

 private:
  void takeCompiledForms();

  RDGroupOptions options_;
  CompiledCopy orderFormula_, nameFormula_;
};

}  // namespace vr
