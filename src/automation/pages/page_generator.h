// One view of a report for its clients: the whole report, a group, or an object on a page of another view. It
// never changes: drilling down makes another one.
#pragma once
#include "automation/pages/page_engine.h"
#include "served/IPageGenerator.h"

namespace vr {

class CMPageGenerator : public Faces<CMPageGenerator, RenderedView, IPageGenerator> {
 public:
  CMPageGenerator(CMPageEngine&, ViewContext);
  const ViewContext& view() const override { return view_; }
  PageExportTranslator& translator() const override { return engine_->translator(); }

  CMPageEngine* Parent() const { return engine_.get(); }
  Kept<CCmdTarget> Pages();

  // ---- What it shows
  int16_t DrillDownLevel() const { return view_.drillDownLevel; }
  Variant GroupPath() const { return GroupPathArray(view_.groupPath); }
  const std::string& GroupName() const { return view_.groupName; }
  const std::string& ReportName() const { return view_.reportName; }  // of a subreport
  int32_t ContainingPageNumber() const { return view_.containingPage; }
  Variant ContainingGroupPath() const { return GroupPathArray(view_.containingGroupPath); }
  const std::string& ContainingGroupName() const { return view_.containingGroupName; }
  int32_t xOffset() const { return view_.x.value_or(kNoOffset); }
  int32_t yOffset() const { return view_.y.value_or(kNoOffset); }

  // ---- Where things stand in it
  Result<int32_t> GetPageNumberForGroup(Idle, const GroupPathArgument&);  // 0: there is no such group
  // Looks forward from that page on, and leaves the page that has the text. 0 and error::textNotFound
  // without.
  HRESULT SearchForText(Idle, const std::string& text, VRSearchDirection, int32_t& page);
  // The same, but it never fails: then the page stays as it was.
  Result<bool> FindText(Anytime, const std::string& text, VRSearchDirection, VARIANT& page);

  // ---- Other views. What stands at the point decides what opens, whichever of the first three is called.
  Result<Kept<CMPageGenerator>> DrillOnGraph(Idle, int32_t page, int32_t x, int32_t y);
  Result<Kept<CMPageGenerator>> DrillOnMap(Idle idle, int32_t page, int32_t x, int32_t y) {
    return DrillOnGraph(idle, page, x, y);
  }
  Result<Kept<CMPageGenerator>> DrillOnSubreport(Idle idle, int32_t page, int32_t x, int32_t y) {
    return DrillOnGraph(idle, page, x, y);
  }
  // The same report or subreport, with the view of another group.
  Kept<CMPageGenerator> CreateSubreportPageGenerator(Idle, const GroupPathArgument&,
                                                     const DrillDownLevelArgument&);

  Result<Variant> Export(Idle, VRRenderResultType);  // as the report's export options say

 private:
  static constexpr int32_t kNoOffset = INT32_MIN;
  const Kept<CMPageEngine> engine_;
  const ViewContext view_;
};

}  // namespace vr
