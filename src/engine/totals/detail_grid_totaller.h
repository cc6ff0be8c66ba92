// Totals the records of one group of the report for a chart or a map in its area, which has conditions and
// summaries of its own.
#pragma once
#include "engine/totals/totaller.h"

namespace vr {

class RDDetailValueGridDefinition;

// DSTotallerInfo::CreateForDetails makes its description.
class DSDetailValueGridTotaller final : public DSTotaller {
 public:
  using DSTotaller::DSTotaller;

  // So groups in original order stand as their first records came, and groups are named by their own keys.
  bool IsPlainTotaller() const override { return false; }
  // This totaller does not know where its records lie, so no formula can name a group.
  ErrorCode GetGroupName(std::string& name, const DSSubtotalHandle& group) override {
    return group.GetFormattedGroupValue(name);
  }
};

}  // namespace vr
