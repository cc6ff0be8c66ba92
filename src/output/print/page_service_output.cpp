// What viewers ask of one page: what lies at a point, and the page as a stream.
#include <ranges>

#include "model/enums.h"
#include "output/content/page_content_stream.h"
#include "output/content/view_names_api.h"
#include "output/print/output_target.h"
#include "report/definition/formatted_report.h"
#include "report/document/report_document.h"
#include "report/objects/subreport_object.h"
#include "report/saved/stream_descriptor.h"

namespace vr {
namespace {

// A cancel is answered as it is. Any other failure becomes the cause of `code`.
ErrorCode unlessCancelled(ErrorCode code, ErrorCode failure) {
  return QMIsUserCancelled(failure) ? failure : withCause(code, failure);
}

// The view of a subreport names the corner where that begins. Another object may lie upon it there, and
// other subreports that a condition hides. Of several that are shown, it is that of the name or the topmost.
const PFFormattedObject* subreportFrom(const PFFormattedPage& page, Point corner, const std::string& name) {
  const PFFormattedObject* found = nullptr;
  for (const auto& section : page.GetSections() | std::views::reverse)
    for (const auto& object : section->GetObjects() | std::views::reverse) {
      if (object->IsNotSubreport() || !object->IsVisible() ||
          section->position + object->GetRect().topLeft() != corner)
        continue;
      if (nameInView(object->GetReportObject().GetName()) == name) return object.get();
      if (!found) found = object.get();
    }
  return found;
}

}  // namespace

ErrorCode PageOutputTarget::pageAt(uint32_t number, Point point, QMDrawContext& measuring,
                                   Ref<PFFormattedPage>& page) {
  if (auto e = FormatPage(number, measuring, page)) return QMSetError(error::pageRenderingFailed, e);
  if (!page) return QMSetError(error::pageRenderingFailed);
  return point.x < 0 || point.y < 0
             ? QMSetError(error::pagePointQueryFailed, QMSetError(error::nothingAtPoint))
             : ErrorCode();
}

ErrorCode PageOutputTarget::HitTest(uint32_t number, Point point, QMDrawContext& measuring,
                                    ViewContext& view) {
  view = {};
  Ref<PFFormattedPage> page;
  if (auto e = pageAt(number, point, measuring, page)) return e;
  DrillDownInfo info;
  if (auto e = page->GetObjectInfoAt(*parameters_, point, info))
    return unlessCancelled(error::pagePointQueryFailed, e);

  const PFFormattedObject& hit = *page->HitTest(point);
  if (hit.IsNotSubreport()) {
    if (auto e = hit.GetDrillDownPath(*parameters_, point, view.groupPath, view.groupName))
      return unlessCancelled(error::pagePointQueryFailed, e);
    if (!view.groupPath.count)  // The header of a report without records stands for no group.
      return QMSetError(error::pagePointQueryFailed, QMSetError(error::noDrillDownAtPoint));
  } else {
    const auto& object = static_cast<const RDSubreportObject&>(hit.GetReportObject());
    view.reportName = object.GetSubreportDocument()->GetReportName();
    view.groupName = info.text;
  }
  view.drillDownLevel = int16_t(view.groupPath.count + 1);
  view.containingPage = int32_t(info.pageNumber);
  // The place is the middle of a subreport. Another object may lie upon it there.
  const Point place = page->HitTest(*info.place) == &hit ? *info.place : point;
  view.x = place.x;
  view.y = place.y;
  return 0;
}

ErrorCode PageOutputTarget::HitTestView(const ViewContext& view, QMDrawContext& measuring,
                                        DSDataSourceBase*& source, Ref<DSReportParameters>& parameters) {
  source = nullptr;
  Ref<PFFormattedPage> page;
  const Point point{*view.x, *view.y};
  if (auto e = pageAt(uint32_t(view.containingPage), point, measuring, page)) return e;
  const PFFormattedObject* subreport = subreportFrom(*page, point, view.reportName);
  ErrorCode failure = subreport ? subreport->GetDrillDownParameters(*parameters_, source, parameters)
                                : page->CallObjectAt(*parameters_, point, source, parameters);
  if (!failure && (!source || !parameters)) failure = QMSetError(error::noDrillDownAtPoint);
  return unlessCancelled(error::pagePointQueryFailed, failure);
}

void PageOutputTarget::ApplyPlaceHolders(const PFOptionTable& options) {
  const uint32_t placeHolders = options.Get(PageOption::PlaceHolders);
  progressive = placeHolders & (vrDelayTotalPageCountCalc | vrAllowPlaceHolders);
  reuseDeferredPages = placeHolders & vrAllowPlaceHolders;
}

ErrorCode PageOutputTarget::RenderPageToStream(uint32_t number, QMDrawContext& measuring,
                                               const PFOptionTable& options, QMFileBase& file) {
  ApplyPlaceHolders(options);
  Ref<PFFormattedPage> page;
  const ErrorCode failure = FormatPageToShow(number, measuring, page);
  progressive = false;  // Only a page that is rendered may come before the count of pages is known.
  if (failure) return QMSetError(error::pageRenderingFailed, failure);
  return IsCancelled() ? QMSetError(error::userCancelled) : writePage(std::move(page), options, file);
}

ErrorCode PageOutputTarget::writePage(Ref<PFFormattedPage> page, const PFOptionTable& options,
                                      QMFileBase& file) {
  if (!file.IsOpen()) return QMSetError(error::pageRenderingFailed, QMSetError(error::invalidFileHandle));
  if (!page) page = makeRef<PFFormattedPage>(1, paperSize(), findFormatter(), source_->GetFormattedReport());

  PFPageContentStream stream(&file);
  stream.CopyOptions(options);
  stream.keepsVectors = stream.keepsPictures = options.Get(PageOption::ValueFormats) & kExactPictures;
  if (auto e = page->Save(stream)) return e;
  return stream.Flush();
}

}  // namespace vr
