/*
 * Answers questions about one view of a report and opens further views from it. Searching,
 * drilling and exporting hand the view to the report's job and turn its status into the client's
 * result. A further view is a new generator with a ViewContext of its own, made from the same
 * engine, so they share its translator.
 */
#include "automation/pages/page_generator.h"

#include "automation/pages/pages.h"
#include "automation/report/job.h"

namespace vr {

// Keeps the engine for as long as the view lives, since translator() and new views need it.
CMPageGenerator::CMPageGenerator(CMPageEngine& engine, ViewContext view)
    : Faces(*engine.document()), engine_(keep(engine)), view_(std::move(view)) {}

Kept<CCmdTarget> CMPageGenerator::Pages() {
  return makeKept<CMPages>(*this);
}

Result<int32_t> CMPageGenerator::GetPageNumberForGroup(Idle, const GroupPathArgument& group) {
  uint32_t page = 0;
  const HRESULT status =
      jobOf(*this).GetPageNumberForGroup(view_, /*selection=*/"", group.given, page, IPageGenerator::iid);
  if (failed(status)) return status;
  return int32_t(page);
}

HRESULT CMPageGenerator::SearchForText(Idle, const std::string& text, VRSearchDirection direction,
                                       int32_t& page) {
  // A start below 1 becomes page 1. Without this, -1 would turn into 4294967295 in the cast.
  uint32_t found = uint32_t(std::max(page, 1));
  const HRESULT status = jobOf(*this).SearchForText(view_, "", text, direction, found, IPageGenerator::iid);
  // Written back on failure too, so the caller sees what the job left there.
  page = int32_t(found);
  return status;
}

Result<bool> CMPageGenerator::FindText(Anytime, const std::string& text, VRSearchDirection direction,
                                       VARIANT& page) {
  // The type must match exactly, so a VARIANT with VT_BYREF is refused as well.
  if (page.vt != VT_I2 && page.vt != VT_I4) return DISP_E_TYPEMISMATCH;
  int32_t number = VariantToLong(page);
  // Called as a client does, so that a report that is busy refuses it there, and this answers false.
  auto& own = *static_cast<IPageGenerator*>(findPart(IPageGenerator::iid));
  // The search works on number, a copy, so a miss leaves the client's page untouched.
  if (failed(own.SearchForText(Bstr(text).get(), direction, &number)) || number <= 0) return false;
  // The answer keeps the client's type if it can. Page 40000 would be -25536 in 16 bits, so it
  // goes back as VT_I4.
  const bool fits = page.vt == VT_I4 || number == int16_t(number);
  static_cast<VARIANT&>(page) = fits && page.vt == VT_I2 ? Variant(int16_t(number)) : Variant(number);
  return true;
}

Result<Kept<CMPageGenerator>> CMPageGenerator::DrillOnGraph(Idle, int32_t page, int32_t x, int32_t y) {
  ViewContext drilled;
  const HRESULT status =
      jobOf(*this).DrillOnGraph(view_, /*selection=*/"", uint32_t(page), x, y, drilled, IPageGenerator::iid);
  if (failed(status)) return status;
  // Without a page there is no view: nothing was opened.
  if (!drilled.containingPage) return QMSetError(error::userCancelled);
  return makeKept<CMPageGenerator>(*engine_, std::move(drilled));
}

Kept<CMPageGenerator> CMPageGenerator::CreateSubreportPageGenerator(Idle, const GroupPathArgument& group,
                                                                    const DrillDownLevelArgument& drillDown) {
  // Starts from a copy, so the report name and the containing page carry over. The group names are
  // cleared because they were set for the former view.
  ViewContext opened = view_;
  opened.groupPath = group.path;
  opened.drillDownLevel = drillDown.level;
  opened.groupName.clear();
  opened.containingGroupName.clear();
  return makeKept<CMPageGenerator>(*engine_, std::move(opened));
}

Result<Variant> CMPageGenerator::Export(Idle, VRRenderResultType) {
  Variant bytes;
  const HRESULT status = jobOf(*this).ExportPages(view_, &bytes, IPageGenerator::iid);
  if (failed(status)) return status;
  return bytes;
}

}  // namespace vr
