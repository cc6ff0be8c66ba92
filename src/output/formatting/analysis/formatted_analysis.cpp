/*
 * Formats and draws an analysis object of a report, and answers a viewer's questions about points
 * in it. Format fetches the grid of values and then the instance for the current record; drawing
 * and the queries do nothing unless there is a picture. An object split between pages is laid out
 * at its full size each time, and wholePlace gives drawing and hit tests the same geometry. Having
 * nothing to show counts as success, not as an error.
 */
#include "output/formatting/analysis/formatted_analysis.h"

#include "formula/host.h"
#include "output/formatting/clip_scope.h"
#include "output/formatting/formatted_section.h"
#include "output/formatting/objects/page_content_writer.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/formats/border.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/parameters.h"
#include "report/sources/record_reader.h"

namespace vr {

// ---- Formatting

ErrorCode PFFormattedAnalysisObject::Format(bool&, const FormatRequest& request) {
  // Cleared first, because the early returns below must not leave the grid or instance of an
  // earlier call behind.
  continued_ = false;
  instance_ = nullptr;
  grid_ = nullptr;
  if (auto e = ResolveFormats({&request.reader})) return e;
  takeDesignBounds();
  deferred_ = request.placeholder && PFFormattedGraphicObject::CanUsePlaceholder();
  // A deferred or invisible object stops here, before any values are fetched.
  if (deferred_ || !IsVisible()) return 0;
  // An OLAP grid has values without records too.
  if (request.reader.HasNoRecords() && !analysisObject().HasData(ValueGridKind::Olap)) return 0;
  if (auto e = findDrawing(request.reader)) return e;
  return HasPicture() ? prepareDrawing(request) : 0;
}

// Only the report and its groups have numbers to show.
ErrorCode PFFormattedAnalysisObject::findDrawing(DSRecordReader& reader) {
  RDAnalysisObject& object = analysisObject();
  RDReportDocument* document = object.GetReportDefinition()->GetDocument();
  if (!document || !object.GetPlacementLevel() || !object.GetDefinition()) return 0;
  DSDataSourceManager& sources = *document->GetDataSourceManager();
  if (auto e = static_cast<DSGridManager&>(sources.GetGridManager()).GetGrid(reader, object, grid_)) return e;
  // The instance is fetched only for an object that has a grid. Without one both stay null, and
  // that is no error.
  if (!grid_) return 0;
  return static_cast<DSObjectInstanceManager&>(sources.GetObjectInstanceManager())
      .GetInstance(reader, object, instance_);
}

// ---- Drawing

Rect PFFormattedAnalysisObject::wholePlace(Point offset) const {
  const Rect& insets = GetReportObject().contentInsets;
  Rect place = GetRect().moved(offset);
  // Goes from the piece on this page back to the whole object. With a piece at top 100, a
  // resumeOffset_ of 600 and a height of 1000, the whole runs from -500 to 500. The insets are
  // taken off afterwards, so they apply to the whole object and not to each piece.
  place.top -= resumeOffset_;
  if (resumed_ || continued_) place.bottom = place.top + GetReportObject().GetHeight();
  return {place.left + insets.left, place.top + insets.top, place.right - insets.right,
          place.bottom - insets.bottom};
}

void PFFormattedAnalysisObject::Draw(QMDrawContext& context, const Rect& clip, Point offset) {
  if (!IsVisible()) return;
  Rect box = GetRect().moved(offset);
  AdjustContentRect(box, offset);
  DrawContent(context, clip, offset);
  if (!border_) return;
  // Now only the border's lines: its ground would cover the content.
  const auto whole = border_;
  // A copy is changed because border_ is shared. The original is put back after drawing, so a
  // later Draw finds its fill style again.
  auto lines = std::make_shared<RDAdornmentTypeInstance>(*whole);
  lines->fillStyle = FillStyle::None;
  border_ = std::move(lines);
  DrawBorder(context, box);
  border_ = whole;
}

void PFFormattedAnalysisObject::DrawContent(QMDrawContext& context, const Rect&, Point offset) {
  if (!IsVisible() || !HasPicture()) return;
  std::optional<ClipScope> piece;
  // A piece draws the picture at full size, so it is clipped to the part that belongs on this
  // page. The optional keeps the clip in force until the function returns.
  if (resumed_ || continued_) piece.emplace(context, GetRect().moved(offset));
  static_cast<void>(drawAnalysis(context, wholePlace(offset)));  // the page goes on without
}

void PFFormattedAnalysisObject::RegisterResources(PageContentWriter& stream) {
  PFFormattedGraphicObject::RegisterResources(stream);
  if (HasPicture() && IsVisible()) stream.AddPicture(*this);
}

// ---- For a viewer

bool PFFormattedAnalysisObject::HasDrillDownPath() const {
  return !GetReportObject().HasHyperlink() && analysisObject().HasData(ValueGridKind::Group);
}

ErrorCode PFFormattedAnalysisObject::GetDrillDownPath(const DSReportParameters&, Point point, GroupPath& path,
                                                      std::string& text) const {
  // Both results are emptied first, so an early return with 0 means that nothing lies at the
  // point.
  path = {};
  text.clear();
  const PFFormattedSection* section = GetSection();
  if (!section || !HasPicture()) return 0;
  std::optional<DataPoint> hit;
  // The place is that of the whole object, so points in a continued piece are measured as they
  // were drawn.
  if (auto e = findDataPoint(wholePlace(GetSectionOrigin()), point, hit)) return e;
  if (!hit) return 0;
  std::unique_ptr<DSDrillDownParameters> drillDown;
  if (section->GetDataSource()->FindRecordForValues(section->GetLevel(), section->GetRecordNumber(),
                                                    uint32_t(hit->group), hit->series, drillDown, &path)) {
    path = {};  // The others of a top N are no group of the report.
    return 0;
  }
  text = grid_->GetGroupName(hit->group);
  // The series gives its name only when the group has none and the hit has a series.
  if (text.empty() && hit->series) text = grid_->GetSeriesName(*hit->series);
  return 0;
}

ErrorCode PFFormattedAnalysisObject::GetDrillDownInfo(const DSReportParameters& parent, Point point,
                                                      DrillDownInfo& info) const {
  info = {};
  GroupPath path;
  if (auto e = GetDrillDownPath(parent, point, path, info.text)) return e;
  // GetDrillDownPath answers 0 even for a point that leads nowhere. Here an empty path becomes an
  // error, so 0 means that there is a group to open.
  return path.count ? 0 : QMSetError(error::userCancelled);
}

ErrorCode PFFormattedAnalysisObject::GetTipTextAt(Point point, std::string& text, bool& changed) {
  text.clear();
  changed = false;
  if (!HasPicture()) return 0;
  if (auto e = describePoint(wholePlace(GetSectionOrigin()), point, text)) return e;
  // An empty text is remembered too, so coming back to a point counts as a change: the texts "A",
  // "", "A" give true, false, true.
  changed = !text.empty() && text != lastTipText_;
  lastTipText_ = text;
  return 0;
}

}  // namespace vr
