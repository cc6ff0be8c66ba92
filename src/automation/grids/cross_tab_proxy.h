// A cross-tab as its clients hold it. What is its own changes only in the design: here a format event is no
// exception.
#pragma once
#include "automation/grids/cross_tab_changes.h"
#include "automation/grids/cross_tab_groups.h"
#include "automation/grids/cross_tab_summaries.h"
#include "automation/objects/report_object_proxy.h"
#include "served/ICrossTabObject.h"

namespace vr {

// A flag of its style: the line of a property. A put with the present value does nothing.
template <auto Flag>
struct CrossTabFlag {
  static constexpr Need readNeed = Need::Object, need = Need::Ready;
  Axis axis = Axis::Rows;                 // of flags that each axis has
  ChangeCode code = ChangeObjectContent;  // what hosts are told

  template <class Proxy>
  bool get(const Proxy& proxy) const {
    return in(proxy.object().GetStyle());
  }
  template <class Proxy>
  Status put(const Proxy& proxy, bool value) const {
    bool& flag = in(proxy.object().GetStyle());
    proxy.change(value != flag, code, [&] { flag = value; });
    return {};
  }

 private:
  bool& in(RDCrossTabStyle& style) const {
    if constexpr (std::is_same_v<decltype(Flag), bool GridOptions::*>)
      return style.options.*Flag;
    else if constexpr (std::is_same_v<decltype(Flag), PerAxis<bool> GridOptions::*>)
      return (style.options.*Flag)[axis];
    else
      return (style.crossTab.*Flag)[axis];
  }
};

class RDCrossTabObjectProxy
    : public Faces<RDCrossTabObjectProxy, ObjectProxyOf<RDCrossTabObject>, ICrossTabObject> {
 public:
  using Faces::Faces;

  Kept<CMCrossTabSummaries> SummaryFields() { return makeKept<CMCrossTabSummaries>(object()); }
  Kept<CMCrossTabGroups> RowGroups() { return makeKept<CMCrossTabGroups>(object(), Axis::Rows); }
  Kept<CMCrossTabGroups> ColumnGroups() { return makeKept<CMCrossTabGroups>(object(), Axis::Columns); }

  static constexpr CrossTabFlag<&GridOptions::suppressEmpty> EnableSuppressEmptyRows{Axis::Rows},
      EnableSuppressEmptyColumns{Axis::Columns};
  static constexpr CrossTabFlag<&GridOptions::keepColumnsTogether> EnableKeepColumnsTogether{};
  static constexpr CrossTabFlag<&GridOptions::repeatRowLabels> EnableRepeatRowLabels{.code =
                                                                                         ChangeObjectFont};
  bool EnableShowGrid() const { return object().GetStyle().showGrid; }
  void SetEnableShowGrid(Ready, bool);
  bool EnableShowCellMargins() const { return object().HasCellMargins(); }
  void SetEnableShowCellMargins(Ready, bool);

  // ---- Clients call the grand totals of the rows so. They stand in a column, which has their colour.
  static constexpr CrossTabFlag<&CrossTabOptions::hideGrandTotal> EnableSuppressRowGrandTotals{Axis::Columns},
      EnableSuppressColumnGrandTotals{Axis::Rows};
  // Any number is kept as it is; pages show what it stands for.
  uint32_t RowGrandTotalColor() const { return grandTotalColour(Axis::Columns); }
  void SetRowGrandTotalColor(Ready, uint32_t colour) { setGrandTotalColour(Axis::Columns, colour); }
  uint32_t ColumnGrandTotalColor() const { return grandTotalColour(Axis::Rows); }
  void SetColumnGrandTotalColor(Ready, uint32_t colour) { setGrandTotalColour(Axis::Rows, colour); }

  // Does nothing for a value that is there already. `code` is the one that hosts expect with this property,
  // though its name fits another change.
  template <class F>
  void change(bool differs, ChangeCode code, F&& apply) const {
    if (!differs) return;
    RecordChange();
    apply();
    crossTabChanged(object(), code);
  }

 private:
  uint32_t grandTotalColour(Axis axis) const { return uint32_t(object().GetGrandTotalColour(axis)); }
  void setGrandTotalColour(Axis, uint32_t);
};

}  // namespace vr
