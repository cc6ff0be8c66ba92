// The steps of the report expert: one row for each, in their order.
#pragma once
#include <initializer_list>
#include <optional>
#include <span>

#include "designer/experts/report_expert_info.h"
#include "framework/dialogs/dialog.h"

namespace vr {

// clang-format off
enum class ExpertStepId : uint8_t {
  Data, Links, Fields, CrossTab, GridStyle, CustomizeStyle, Group, Total, TopN, Drill, Label, Chart, Select, Subreport,
  Style, FormLetter, Form
};
// clang-format on

// A set of kinds, with a bit for each.
struct ExpertKinds {
  uint32_t bits = 0;

  constexpr ExpertKinds() = default;
  constexpr ExpertKinds(std::initializer_list<ExpertKind> kinds) {
    for (const ExpertKind kind : kinds) bits |= 1u << uint32_t(kind);
  }
  constexpr ExpertKinds operator~() const {
    ExpertKinds others;
    others.bits = ~bits;
    return others;
  }
  constexpr bool Has(ExpertKind kind) const { return bits >> uint32_t(kind) & 1; }
};

// Why a step cannot be taken yet, and the step at which the user can mend that.
struct MissingStep {
  ExpertStepId step;
  uint32_t message;
};

struct ExpertStep {
  ExpertStepId id;
  uint32_t tab;  // the text on its tab
  ExpertKinds kinds;
  // Made with new; goes with its window. Null: there is none, and the error is set.
  CNSFlexDialog* (*makePage)(CWnd* expert, ReportExpertInfo&);
  std::optional<MissingStep> (*findMissing)(const ReportExpertInfo&) = nullptr;  // null: it needs nothing
};

std::span<const ExpertStep> GetExpertSteps();

// Whether there are tables to be linked, and links that the report keeps itself.
bool CanLinkTables(const ReportExpertInfo&);

// What a chart of the expert can show: the groups or the cross-tab that are yet to be made, and the grid that
// the report's chart shows already.
ChartSource chartSourceOf(const ReportExpertInfo&);

}  // namespace vr
