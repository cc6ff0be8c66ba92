/*
 * Keeps the report's lists of subreport objects, grids and alerts, and answers questions about
 * objects wherever they stand in its sections. Objects enter the lists through the Add and
 * Register calls; look-ups and refreshes read those lists, while questions about places walk the
 * sections in their order. Questions about alerts and running totals go on into subreports by
 * calling themselves, with one helper picking the reports right below. The lists of subreports and
 * grids hold plain pointers, so an object has to be taken out before it is deleted.
 */
#include "report/bands/placed_objects.h"

#include <bitset>
#include <random>

#include "report/bands/rulers.h"
#include "report/bands/section.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/needs/grids.h"
#include "report/needs/olap.h"
#include "report/objects/drawing_object.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"

namespace vr {
namespace {

// Only those right below the report: an object of a damaged file may name the report in which it stands.
std::vector<RDReportDefinition*> subreportsOf(const RDReportDefinition& report) {
  // Callers descend by recursion, and the test of the parent is what ends it: an object that led
  // back to its own report would be entered again without end. Objects without a definition are
  // passed over.
  std::vector<RDReportDefinition*> definitions;
  for (const RDSubreportObject* object : report.GetSubreportObjects())
    if (RDReportDefinition* shown = object->GetSubreportDefinition())
      if (shown->GetParentDefinition() == &report) definitions.push_back(shown);
  return definitions;
}

// A second entry of the same object leaves the list as it is and answers the index that it already
// had.
template <class T>
int32_t enterOnce(std::vector<T*>& list, T& object) {
  if (indexIn(list, &object) == kNotFound) list.push_back(&object);
  return indexIn(list, &object);
}

// The cast throws std::bad_cast for an object that is no grid. The lists stay fit for it because
// RegisterGridObject turns other objects away.
uint8_t identifierOf(const RDReportObject& grid) {
  return dynamic_cast<const GridContents&>(grid).GetGridIdentifier();
}

RDReportObject* findGrid(const std::vector<RDReportObject*>& grids, uint8_t identifier) {
  for (RDReportObject* grid : grids)
    if (identifierOf(*grid) == identifier) return grid;
  return nullptr;
}

// Each guideline enters its position for the first of the edges that lies on it.
void noteGuidelines(
    const RDRulerDefinition* ruler, GuidelinePositions& positions,
    std::initializer_list<std::pair<GuidelinePositions::Edge, std::optional<int32_t>>> edges) {
  // An edge without a value matches no guideline, so a missing baseline drops out by itself. The
  // order of the edges decides ties: with left and right both at 100, a guideline at 100 enters as
  // Left and not as Right.
  if (!ruler) return;
  for (auto& guideline : ruler->GetGuidelines()) {
    const int32_t at = guideline->GetPosition();
    const auto edge = std::ranges::find_if(edges, [&](auto& one) { return one.second == at; });
    if (edge != edges.end()) positions.at[edge->first] = at;
  }
}

}  // namespace

// ---- Subreports

int32_t RDReportDefinition::AddSubreportObject(RDSubreportObject& object) {
  return enterOnce(subreports_, object);
}

// The index is taken before the erasure, since afterwards there is nothing to find. kNotFound
// tells that the object was not listed.
int32_t RDReportDefinition::RemoveSubreportObject(RDSubreportObject& object) {
  const int32_t index = indexIn(subreports_, &object);
  std::erase(subreports_, &object);
  return index;
}

RDSubreportObject* FindSubreportObjectForDocument(const RDReportDefinition& report,
                                                  const RDReportDocument& document) {
  // An object searches all subreports for its own, so only the one with the number does.
  const uint32_t number = document.GetSubdocumentNumber();
  for (RDSubreportObject* object : report.GetSubreportObjects())
    if (object->GetSubreportNumber() == number && object->GetSubreportDocument() == &document) return object;
  return nullptr;
}

bool ContainsSubreport(const RDReportDefinition& report, const RDReportDocument& document) {
  return FindSubreportObjectForDocument(report, document) != nullptr;
}

// A report's own alerts count only if it is itself a subreport. The same question, put again to
// each report below, therefore finds the alerts there while those of the main report stay out.
// Used running totals count at every level.
bool NeedsRunningTotalsOrAlerts(const RDReportDefinition& report) {
  using std::ranges::any_of;
  return any_of(report.GetFieldManager().GetFields(FieldKind::RunningTotal), &RDFieldDefinition::IsUsed) ||
         (report.GetDocument() && report.GetDocument()->IsSubreport() &&
          any_of(report.GetReportAlerts(), [](auto& alert) { return alert->IsEnabled(); })) ||
         any_of(subreportsOf(report), [](auto* each) { return NeedsRunningTotalsOrAlerts(*each); });
}

// ---- Grids

int32_t RDReportDefinition::RegisterGridObject(RDReportObject& grid) {
  // The index is a place in one of two lists, so it has a meaning only together with the kind of
  // grid. An object that is no grid enters neither list and gets 0.
  return grid.IsGridObject() ? enterOnce(grid.IsCrossTabObject() ? crossTabs_ : olapGrids_, grid) : 0;
}

std::optional<uint8_t> NewGridIdentifier(const RDReportDefinition& report, const RDReportObject& grid,
                                         uint32_t seed) {
  // Cross-tabs and cube grids are numbered apart, so one of each may have the same identifier.
  std::bitset<UINT8_MAX + 1> taken;
  taken[0] = grid.IsOlapGridObject();  // A cube grid has 0 until it is numbered.
  for (const RDReportObject* other : grid.IsCrossTabObject() ? report.GetCrossTabs() : report.GetOlapGrids())
    taken.set(identifierOf(*other));
  if (!grid.IsGridObject() || taken.all()) return {};
  // The first number drawn from the seed is cut to a byte: seed 1 gives 48271, which leaves 143.
  // If 143 and 144 are taken, the answer is 145. After 255 the byte wraps to 0, and the loop ends
  // because at least one identifier is known to be free.
  auto identifier = uint8_t(std::minstd_rand(seed)());
  while (taken[identifier]) ++identifier;
  return identifier;
}

// Takes out the entry and does not delete the grid. For a grid that is not listed, nothing
// changes.
void RDReportDefinition::RemoveCrossTab(RDReportObject& grid) {
  std::erase(crossTabs_, &grid);
}

void RDReportDefinition::RemoveOlapGrid(RDReportObject& grid) {
  std::erase(olapGrids_, &grid);
}

RDReportObject* FindCrossTab(const RDReportDefinition& report, uint8_t identifier) {
  return findGrid(report.GetCrossTabs(), identifier);
}

RDReportObject* FindOlapGrid(const RDReportDefinition& report, uint8_t identifier) {
  return findGrid(report.GetOlapGrids(), identifier);
}

bool HasCrossTabWithData(const RDReportDefinition& report) {
  return std::ranges::any_of(report.GetCrossTabs(), [](RDReportObject* grid) {
    return dynamic_cast<GridContents&>(*grid).GetDataKindCount() > 0;
  });
}

void RefreshCrossTabs(RDReportDefinition& report) {
  for (RDReportObject* grid : report.GetCrossTabs()) dynamic_cast<CrossTabContents&>(*grid).Refresh();
}

void RefreshOlapGridHeadings(RDReportDefinition& report) {
  for (RDReportObject* grid : report.GetOlapGrids()) dynamic_cast<OlapGridContents&>(*grid).UpdateHeadings();
}

// Dimensions that are gone are only warned of, when all grids have been seen.
ErrorCode RefreshOlapGrids(RDReportDefinition& report) {
  bool anyMissing = false, anyDropped = false;
  for (OlapCube* cube : report.GetCubeManager().GetCubes()) {
    // The fields are built once for a cube and then offered to each grid that shows it.
    std::vector<RDFieldDefinition*> dimensions;
    if (auto e = report.GetFieldManager().BuildDimensionFields(*cube, dimensions)) return e;
    for (RDReportObject* object : report.GetOlapGrids()) {
      auto& grid = dynamic_cast<OlapGridContents&>(*object);
      if (grid.GetCubeInfo() != cube) continue;
      bool missing = false, dropped = false;
      const ErrorCode e = grid.ReplaceDimension(dimensions, missing, dropped);
      // The two warnings let the loop go on, with their flags kept for the end. Another error
      // leaves at once: later grids are not updated, and losses already noted are not reported.
      if (e && e != error::gridDimensionsNotFound && e != error::sliceDimensionsNotFound) return e;
      anyMissing |= missing;
      anyDropped |= dropped;
    }
  }
  return warnOfLostDimensions(anyMissing, anyDropped);
}

// If both kinds are lost, the slice warning is set last and is handed the result of the first. If
// neither is, the answer is 0.
ErrorCode warnOfLostDimensions(bool missing, bool dropped) {
  const ErrorCode warning = missing ? QMSetError(error::gridDimensionsNotFound) : 0;
  return dropped ? QMSetError(error::sliceDimensionsNotFound, warning) : warning;
}

// ---- Alerts

bool RDReportDefinition::AddReportAlert(Ref<RDReportAlert> alert) {
  // The name must be new by the comparison of FindReportAlert. A refused alert gets neither owner
  // nor dependent.
  if (!alert || FindReportAlert(alert->GetName())) return false;
  alerts_.push_back(alert);
  alert->owner_ = this;
  alert->AddDependent(this);
  return true;
}

bool RDReportDefinition::RemoveReportAlert(RDReportAlert& alert) {
  // The list may hold the last reference, so without this one the erasure could destroy the alert
  // before the lines below use it.
  const Ref<RDReportAlert> keep(&alert);
  if (std::erase(alerts_, keep) == 0) return false;
  alert.RemoveDependent(this);
  alert.owner_ = nullptr;  // whoever keeps it may outlive the report
  return true;
}

RDReportAlert* RDReportDefinition::FindReportAlert(std::string_view name) const {
  // Both names go through fieldNameKey, so two spellings with the same key mean the same alert.
  const std::string key = fieldNameKey(name);
  for (const Ref<RDReportAlert>& alert : alerts_)
    if (fieldNameKey(alert->GetName()) == key) return alert.get();
  return nullptr;
}

size_t RDReportDefinition::GetReportAlertCount(bool withSubreports) const {
  size_t count = alerts_.size();
  if (withSubreports)
    for (const RDReportDefinition* subreport : subreportsOf(*this))
      count += subreport->GetReportAlertCount(true);
  return count;
}

// Numbers run through the report's own alerts, then through each subreport with all below it. With
// 2 own alerts and subreports of 3 and 1, index 5 becomes 3, misses in the first subreport,
// becomes 0 and finds the alert of the second. The subtraction cannot go below zero, because a
// miss means that the index was at least the count.
RDReportAlert* RDReportDefinition::GetReportAlert(size_t index, bool withSubreports) const {
  if (index < alerts_.size()) return alerts_[index].get();
  if (!withSubreports) return nullptr;
  index -= alerts_.size();
  for (const RDReportDefinition* subreport : subreportsOf(*this)) {
    if (RDReportAlert* alert = subreport->GetReportAlert(index, true)) return alert;
    index -= subreport->GetReportAlertCount(true);
  }
  return nullptr;
}

void RDReportDefinition::SortReportAlerts() {
  // The highest level comes first, and alerts of one level keep their order. Each report is sorted
  // by itself. An index for GetReportAlert may name another alert afterwards.
  std::ranges::stable_sort(alerts_, std::greater(), [](auto& alert) { return alert->GetEvaluationLevel(); });
  for (RDReportDefinition* subreport : subreportsOf(*this)) subreport->SortReportAlerts();
}

// ---- All objects

void CollectBoxes(const RDReportDefinition& report, std::vector<RDDrawingObject*>& boxes) {
  for (const RDSection* section : report.GetSections()) section->CollectBoxes(boxes);
}

void CollectLines(const RDReportDefinition& report, std::vector<RDDrawingObject*>& lines) {
  for (const RDSection* section : report.GetSections()) section->CollectLines(lines);
}

std::vector<RDDrawingObject*> CollectObjectsSpanning(const RDReportDefinition& report,
                                                     const RDSection& section, int32_t position) {
  std::vector<RDDrawingObject*> crossing;
  // Objects are kept by the section in which they begin, so all sections down to this one are
  // searched. At position 0 its own objects are left out, since none of them can come from above.
  const int32_t here = report.GetSectionIndex(&section), lastStart = position > 0 ? here : here - 1;
  for (int32_t start = 0; start <= lastStart; ++start)
    for (auto& object : report.GetSections()[start]->GetObjects()) {
      // SpansSections has to be asked before the cast, which checks nothing itself.
      if (!object->SpansSections() || (start == here && object->GetPosition().y > position)) continue;
      auto& drawing = static_cast<RDDrawingObject&>(*object);
      const int32_t end = report.GetSectionIndex(drawing.GetEndSection());
      // Touching counts: for position 300, an object that ends in this section at 300 is taken,
      // one that ends at 299 is not.
      if (end > here || (end == here && drawing.endPoint.y >= position)) crossing.push_back(&drawing);
    }
  return crossing;
}

int32_t GetContentWidth(const RDReportDefinition& report) {
  int32_t width = 0;
  for (const RDSection* section : report.GetSections()) width = std::max(width, section->GetContentWidth());
  return width;
}

bool HasSectionObjectWithFlag(const RDReportDefinition& report) {
  return std::ranges::any_of(report.GetSections(),
                             [](const RDSection* s) { return s->HasMarkedObject(true); });
}

ObjectLocation GetObjectLocation(const RDReportDefinition& report, const RDReportObject& object) {
  ObjectLocation location;
  // The section number is filled in only when the section is in the report and finds the object;
  // otherwise it keeps its default.
  const int32_t index = report.GetSectionIndex(object.GetSection());
  if (index != kNotFound && report.GetSections()[index]->FindElement(object, location))
    location.section = uint16_t(index);
  return location;
}

RDReportObject* GetObjectAtLocation(const RDReportDefinition& report, const ObjectLocation& location) {
  // A section number past the end answers null; the rest of the location is for the section to
  // resolve.
  return location.section < report.GetSections().size()
             ? report.GetSections()[location.section]->GetElement(location)
             : nullptr;
}

GuidelinePositions GetGuidelineSnapPositions(const RDReportDefinition& report, const Rect& rect,
                                             std::optional<int32_t> baseline, const RDReportObject& object) {
  using enum GuidelinePositions::Edge;
  // The baseline comes in measured from the top of the rectangle, while guidelines count from the
  // section: top 200 and baseline 150 give 350.
  if (baseline) *baseline += rect.top;
  GuidelinePositions positions;
  noteGuidelines(report.GetRuler(), positions,
                 {{Left, rect.left}, {Right, rect.right}, {HorizontalCentre, (rect.left + rect.right) / 2}});
  // Heights are compared with the ruler of the object's section, so an object without a section
  // gets none. Baseline stands first and wins over an edge at the same height.
  noteGuidelines(object.GetSection() ? object.GetSection()->GetRuler() : nullptr, positions,
                 {{Baseline, baseline},
                  {Top, rect.top},
                  {Bottom, rect.bottom},
                  {VerticalCentre, (rect.top + rect.bottom) / 2}});
  return positions;
}

}  // namespace vr
