// What the report must know across its sections: subreports, grids, and alerts.
#include <bitset>
#include <random>

#include "report/bands/section.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/needs/grids.h"
#include "report/needs/olap.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"

namespace vr {
namespace {

// Only those right below the report: an object of a damaged file may name the report in which it stands.
std::vector<RDReportDefinition*> subreportsOf(const RDReportDefinition& report) {
  std::vector<RDReportDefinition*> definitions;
  for (const RDSubreportObject* object : report.GetSubreportObjects())
    if (RDReportDefinition* shown = object->GetSubreportDefinition())
      if (shown->GetParentDefinition() == &report) definitions.push_back(shown);
  return definitions;
}

template <class T>
int32_t enterOnce(std::vector<T*>& list, T& object) {
  if (indexIn(list, &object) == kNotFound) list.push_back(&object);
  return indexIn(list, &object);
}

uint8_t identifierOf(const RDReportObject& grid) {
  return dynamic_cast<const GridContents&>(grid).GetGridIdentifier();
}

RDReportObject* findGrid(const std::vector<RDReportObject*>& grids, uint8_t identifier) {
  for (RDReportObject* grid : grids)
    if (identifierOf(*grid) == identifier) return grid;
  return nullptr;
}

// The field may end with the first object that goes, and other objects with it: it is only compared, and the
// list is asked anew each time.
template <class Count, class Get>
void removeUsers(RDReportDefinition& report, const RDFieldDefinition* field, Count count, Get objectAt) {
  for (int32_t i = count(); i--;) {
    if (i >= count()) continue;
    // They hold more than the field, and lose by themselves what they have of it.
    if (objectAt(i)->IsTextObject() || objectAt(i)->IsSubreportObject()) continue;
    // Nor is an object lost for a condition of its format: whoever designs is told, and can mend that.
    FieldCollector used;
    objectAt(i)->GetUsedFields(used, {.throughSummaries = true, .formatFormulas = false});
    if (used.Contains(field)) static_cast<void>(report.RemoveObject(*objectAt(i)));
  }
}

}  // namespace

// ---- Subreports

int32_t RDReportDefinition::AddSubreportObject(RDSubreportObject& object) {
  return enterOnce(subreports_, object);
}

int32_t RDReportDefinition::RemoveSubreportObject(RDSubreportObject& object) {
  const int32_t index = indexIn(subreports_, &object);
  std::erase(subreports_, &object);
  return index;
}

RDSubreportObject* RDReportDefinition::FindSubreportObjectForDocument(
    const RDReportDocument& document) const {
  // An object searches all subreports for its own, so only the one with the number does.
  const uint32_t number = document.GetSubdocumentNumber();
  for (RDSubreportObject* object : subreports_)
    if (object->GetSubreportNumber() == number && object->GetSubreportDocument() == &document) return object;
  return nullptr;
}

bool RDReportDefinition::ContainsSubreport(const RDReportDocument& document) const {
  return FindSubreportObjectForDocument(document) != nullptr;
}

RDSubreportPromptingVarLinkObject* RDReportDefinition::FindSubreportLinks(
    const RDReportDocument& document) const {
  const RDSubreportObject* object = FindSubreportObjectForDocument(document);
  return object ? object->GetPromptingVarLinks() : nullptr;
}

void RDReportDefinition::SetSubreportLink(const RDPromptingVarLinkItem& item, bool add,
                                          RDSubreportObject& object) {
  const std::string before = DescribeSubreportLinks(object);
  if (!object.GetPromptingVarLinks())
    object.SetPromptingVarLinks(std::make_unique<RDSubreportPromptingVarLinkObject>());
  RDPromptingVarLinkObject& links = *object.GetPromptingVarLinks();
  RDPromptingVarLinkItem* existing = links.FindLink(item.GetParameterNumber());
  if (add && existing)
    existing->SetSubreportField(item.GetSubreportField());
  else if (add)
    links.AddLink(item.GetParameterField(), item.GetMainReportField(), item.GetSubreportField());
  else if (existing)
    links.RemoveLinkAt(existing);
  OnSubreportLinksChanged(object, before);
}

bool RDReportDefinition::AreSubreportLinksValid() const {
  return std::ranges::all_of(subreports_, [](const RDSubreportObject* object) {
    return !object->GetPromptingVarLinks() || object->GetPromptingVarLinks()->IsValid();
  });
}

ErrorCode RDReportDefinition::CheckSubreportLinks() {
  return guarded([&] {
    for (const RDSubreportObject* object : subreports_)
      if (RDPromptingVarLinkObject* links = object->GetPromptingVarLinks()) links->PruneIncompleteLinks();
  });
}

void RDReportDefinition::UpdateSubreportLinks() {
  for (const RDSubreportObject* object : subreports_)
    if (RDReportDocument* subreport = object->GetSubreportDocument();
        subreport && object->GetPromptingVarLinks())
      object->GetPromptingVarLinks()->ResolveLinks(*subreport);
}

void RDReportDefinition::RemoveAllSubreportObjects() {
  for (size_t left = subreports_.size(); left-- && !subreports_.empty();)
    if (RemoveObject(*subreports_.front())) return;
}

bool RDReportDefinition::NeedsRunningTotalsOrAlerts() const {
  using std::ranges::any_of;
  return any_of(fields_->GetFields(FieldKind::RunningTotal), &RDFieldDefinition::IsUsed) ||
         (!isMainReport() && any_of(alerts_, [](auto& alert) { return alert->IsEnabled(); })) ||
         any_of(subreportsOf(*this), &RDReportDefinition::NeedsRunningTotalsOrAlerts);
}

// ---- Grids

int32_t RDReportDefinition::RegisterGridObject(RDReportObject& grid) {
  return grid.IsGridObject() ? enterOnce(grid.IsCrossTabObject() ? crossTabs_ : olapGrids_, grid) : 0;
}

std::optional<uint8_t> RDReportDefinition::NewGridIdentifier(const RDReportObject& grid,
                                                             uint32_t seed) const {
  std::bitset<UINT8_MAX + 1> taken;
  taken[0] = grid.IsOlapGridObject();  // No new one gets 0.
  for (const RDReportObject* other : grid.IsCrossTabObject() ? crossTabs_ : olapGrids_)
    taken.set(identifierOf(*other));
  if (!grid.IsGridObject() || taken.all()) return {};
  auto identifier = uint8_t(std::minstd_rand(seed)());
  while (taken[identifier]) ++identifier;
  return identifier;
}

void RDReportDefinition::RemoveCrossTab(RDReportObject& grid) {
  std::erase(crossTabs_, &grid);
}

void RDReportDefinition::RemoveOlapGrid(RDReportObject& grid) {
  std::erase(olapGrids_, &grid);
}

RDReportObject* RDReportDefinition::FindCrossTab(uint8_t identifier) const {
  return findGrid(crossTabs_, identifier);
}

RDReportObject* RDReportDefinition::FindOlapGrid(uint8_t identifier) const {
  return findGrid(olapGrids_, identifier);
}

bool RDReportDefinition::HasCrossTabWithData() const {
  return std::ranges::any_of(crossTabs_, [](RDReportObject* grid) {
    return dynamic_cast<GridContents&>(*grid).GetDataKindCount() > 0;
  });
}

void RDReportDefinition::DeleteCrossTabsUsingField(const RDFieldDefinition& field) {
  removeUsers(
      *this, &field, [&] { return int32_t(crossTabs_.size()); }, [&](int32_t i) { return crossTabs_[i]; });
}

void RDReportDefinition::DeleteObjectsUsingField(const RDFieldDefinition& field) {
  const RDFieldDefinition* const used = &field;
  for (const RDSection* section : sections_) {
    const QMOwnerArray<RDReportObject>& objects = section->GetObjects();
    removeUsers(
        *this, used, [&] { return objects.GetSize(); }, [&](int32_t i) { return objects[i]; });
  }
}

void RDReportDefinition::RefreshCrossTabs() {
  for (RDReportObject* grid : crossTabs_) dynamic_cast<CrossTabContents&>(*grid).Refresh();
}

void RDReportDefinition::RefreshOlapGridHeadings() {
  for (RDReportObject* grid : olapGrids_) dynamic_cast<OlapGridContents&>(*grid).UpdateHeadings();
}

// Dimensions that are gone are only warned of, when all grids have been seen.
ErrorCode RDReportDefinition::RefreshOlapGrids() {
  bool anyMissing = false, anyDropped = false;
  for (OlapCube* cube : cubes_->GetCubes()) {
    std::vector<RDFieldDefinition*> dimensions;
    if (auto e = fields_->BuildDimensionFields(*cube, dimensions)) return e;
    for (RDReportObject* object : olapGrids_) {
      auto& grid = dynamic_cast<OlapGridContents&>(*object);
      if (grid.GetCubeInfo() != cube) continue;
      bool missing = false, dropped = false;
      const ErrorCode e = grid.ReplaceDimension(dimensions, missing, dropped);
      if (e && e != error::gridDimensionsNotFound && e != error::sliceDimensionsNotFound) return e;
      anyMissing |= missing;
      anyDropped |= dropped;
    }
  }
  return warnOfLostDimensions(anyMissing, anyDropped);
}

ErrorCode warnOfLostDimensions(bool missing, bool dropped) {
  const ErrorCode warning = missing ? QMSetError(error::gridDimensionsNotFound) : 0;
  return dropped ? QMSetError(error::sliceDimensionsNotFound, warning) : warning;
}

// ---- Alerts

bool RDReportDefinition::AddReportAlert(Ref<RDReportAlert> alert) {
  if (!alert || FindReportAlert(alert->GetName())) return false;
  alerts_.push_back(alert);
  alert->owner_ = this;
  alert->AddDependent(this);
  return true;
}

bool RDReportDefinition::RemoveReportAlert(RDReportAlert& alert) {
  const Ref<RDReportAlert> keep(&alert);
  if (std::erase(alerts_, keep) == 0) return false;
  alert.RemoveDependent(this);
  alert.owner_ = nullptr;  // whoever keeps it may outlive the report
  return true;
}

RDReportAlert* RDReportDefinition::FindReportAlert(std::string_view name) const {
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
  std::ranges::stable_sort(alerts_, std::greater(), [](auto& alert) { return alert->GetEvaluationLevel(); });
  for (RDReportDefinition* subreport : subreportsOf(*this)) subreport->SortReportAlerts();
}

}  // namespace vr
