#include "designer/surface/bands.h"

#include <algorithm>

#include "client/Areas.h"
#include "client/BoxObject.h"
#include "client/CrossTabObject.h"
#include "client/DCrossTabObject.h"
#include "client/DReport.h"
#include "client/DSection.h"
#include "client/LineObject.h"
#include "client/ReportObjects.h"
#include "client/Sections.h"
#include "platform/window/ole_color.h"

using namespace vr;
using client::ReportObject;
using client::Section;

namespace {

constexpr uint32_t kNoColour = 0xFFFFFFFF;

// Changes of the report that alter nothing on the surface.
constexpr int32_t kUnseen[] = {
    Change::DataDiscarding,
    Change::FormulaAdded,
    Change::FormulaDeleted,
    Change::ParameterEdited,
    Change::ParameterAdded,
    Change::ParameterDeleted,
    Change::SortFields,
    Change::SubreportLinks,
    Change::SavedDataDiscarded,
    Change::StringCompare,
    Change::TotalsDiscarded,
    Change::Title,
    Change::RunningTotalAdded,
    Change::RunningTotalDeleted,
    Change::RunningTotalEdited,
    Change::SQLExpressionAdded,
    Change::SQLExpressionDeleted,
    Change::GroupingOnServer,
    Change::ParameterOptions,
    Change::FieldUsed,
    Change::FieldUnused,
    Change::RefreshState,
    Change::ReportProperties,
    Change::Found,
    Change::AlertName,
    Change::Alerts,
};

// Changes of the object that they name: its looks, or its place.
constexpr int32_t kOfObjects[] = {
    Change::ObjectRemoved, Change::ObjectMoved,    Change::ObjectContent,    Change::FieldFormat,
    Change::ObjectFont,    Change::ObjectFormat,   Change::TextEdited,       Change::TextSelection,
    Change::TextFormat,    Change::TextAlignment,  Change::GridItem,         Change::ObjectName,
    Change::SubreportName, Change::ObjectInserted, Change::ObjectProperties,
};

Color groundOf(const Section& section) {
  const uint32_t colour = section.BackColor();
  return colour == kNoColour ? rgb(255, 255, 255) : OleTranslateColor(colour).value_or(rgb(255, 255, 255));
}

PlacedObject::Layer layerOf(VRObjectKind kind) {
  return kind == vrBoxObject    ? PlacedObject::Boxes
         : kind == vrLineObject ? PlacedObject::Lines
                                : PlacedObject::Others;
}

// The name of an area's only section ends with a blank, behind which the name of one of several has its
// letter.
std::string trimmed(std::string text) {
  text.erase(text.find_last_not_of(' ') + 1);
  return text;
}

size_t rowAt(int32_t y) {
  return size_t(std::clamp(y / Band::kRow, 0, Band::kMostRows - 1));
}

// Lines and the frames of boxes are thin, so a click may miss them a little. What lies in an empty box is not
// the box.
constexpr int32_t kNear = 60;

bool isHit(const PlacedObject& placed, Point at) {
  if (placed.layer == PlacedObject::Others) return placed.box.contains(at);
  const auto box = placed.object.as<client::BoxObject>();
  const bool isFilled = box && box.FillColor() != kNoColour;
  return isFilled || !box || !placed.box.inflated(-kNear, -kNear).contains(at);
}

// What a cross-tab, or the grid of a cube, holds there. Null for the grid itself, and for other objects.
ReportObject heldBy(const PlacedObject& placed, Point at) {
  ReportObject held;
  VRGridObjectCursorHitType hit{};
  if (const auto grid = placed.object.as<client::DCrossTabObject>())
    grid.getCursorHitInfo(at.x, at.y, held, hit);
  return held;
}

bool meets(const Rect& box, const Rect& area) {  // Lines may have no height.
  return box.left <= area.right && box.right >= area.left && box.top <= area.bottom && box.bottom >= area.top;
}

}  // namespace

// ---- Reading

ViewOptions optionsOf(const client::Report& report) {
  ViewOptions o;
  bool sortsFields, sortsTables;
  report.as<client::DReport>().getReportViewOptions(o.showsRuler, o.showsGrid, o.snaps, o.gridSize,
                                                    o.showsFields, o.showsHidden, sortsFields, sortsTables);
  return o;
}

Bands::Bands(const client::Report& report) : options_(optionsOf(report)) {
  for (const client::Area& area : report.Areas()) {
    for (const Section& section : area.Sections()) {
      const bool isSuppressed = area.Suppress() || section.Suppress();
      if (isSuppressed && !options_.showsHidden) continue;
      const auto design = section.as<client::DSection>();
      bands_.push_back({.section = section,
                        .description = trimmed(design.getLongDescription()),
                        .shortDescription = trimmed(design.getShortDescription()),
                        .ground = groundOf(section),
                        .isHidden = isSuppressed || area.HideForDrillDown(),
                        .height = section.Height()});
    }
  }
  stack();
  for (size_t i = 0; i < bands_.size(); ++i) readObjects(i);
}

void Bands::stack() {
  int32_t top = 0;
  for (Band& band : bands_) {
    band.top = top;
    top += band.height;
  }
}

void Bands::readObjects(size_t band) {
  std::erase_if(objects_, [&](const auto& entry) { return entry.second.band == band; });
  bands_[band].rows.clear();
  size_t order = 0;
  for (const client::Object& item : bands_[band].section.ReportObjects()) {
    const auto object = item.as<ReportObject>();
    PlacedObject& placed = objects_[object.get()];
    placed = {.object = object,
              .design = object.as<client::DReportObject>(),
              .band = band,
              .layer = layerOf(object.Kind()),
              .order = order++};
    place(placed);
  }
}

// The report keeps the section and the place where a line or box ends. Only its design host knows how far
// that is from the beginning, and tells the report this height. While the report prints it refuses, which
// does no harm.
void Bands::follow(const PlacedObject& placed) const {
  const auto box = placed.object.as<client::BoxObject>();
  const auto line = placed.object.as<client::LineObject>();
  const Band* end = bandOf(box ? box.BottomRightSection() : line.EndSection());
  const Band& start = bands_[placed.band];
  if (!end || end == &start) return;
  const int32_t height = end->top + (box ? box.Bottom() : line.Bottom()) - start.top - placed.object.Top();
  if (height > 0 && height != placed.object.Height())
    static_cast<void>(placed.design.get()->setLineBoxHeight(height));
}

void Bands::place(PlacedObject& placed) {
  if (placed.layer != PlacedObject::Others) follow(placed);
  Rect& box = placed.box;
  placed.design.getFullRect(box.left, box.top, box.right, box.bottom);
  auto& rows = bands_[placed.band].rows;
  for (size_t row = rowAt(box.top); row <= rowAt(box.bottom); ++row) {
    if (rows.size() <= row) rows.resize(row + 1);
    rows[row].push_back(&placed);
  }
}

void Bands::forget(const PlacedObject& placed) {
  auto& rows = bands_[placed.band].rows;
  for (size_t row = rowAt(placed.box.top); row <= rowAt(placed.box.bottom) && row < rows.size(); ++row)
    std::erase(rows[row], &placed);
}

// ---- Changes

std::optional<std::vector<Rect>> Bands::apply(const Change& change) {
  if (std::ranges::count(kUnseen, change.code)) return std::vector<Rect>();
  if (change.code == Change::SectionHeight && change.section) return applyHeight(change);
  if (change.code == Change::Guidelines) return followGuidelines();
  if (change.object && std::ranges::count(kOfObjects, change.code)) return applyToObject(change);
  return {};
}

// Lines and boxes that reach into another section are as long as what lies between.
std::vector<Rect> Bands::applyHeight(const Change& change) {
  const Band* band = bandOf(change.section);
  if (!band) return {};
  bands_[size_t(band - bands_.data())].height = change.section.Height();
  stack();
  int32_t top = band->top;
  for (auto& [_, placed] : objects_) {
    if (placed.layer == PlacedObject::Others) continue;
    const Rect before = placed.box;
    forget(placed);
    place(placed);
    if (placed.box != before) top = std::min(top, onSurface(placed).top);
  }
  return {{0, top, kFar, kFar}};
}

// Guidelines take along the objects that are attached to them, without a notice about each.
std::vector<Rect> Bands::followGuidelines() {
  std::vector<Rect> areas;
  for (auto& [_, placed] : objects_) {
    const Rect before = onSurface(placed);
    forget(placed);
    place(placed);
    if (onSurface(placed) != before) areas.insert(areas.end(), {before, onSurface(placed)});
  }
  return areas;
}

std::vector<Rect> Bands::applyToObject(const Change& change) {
  std::vector<Rect> areas;
  const auto found = objects_.find(change.object.get());
  if (found != objects_.end()) {
    areas.push_back(onSurface(found->second));
    forget(found->second);
  }
  if (change.code == Change::ObjectRemoved) {
    if (found != objects_.end()) objects_.erase(found);
    return areas;
  }
  const Band* band = bandOf(change.object);
  const bool isKnown = found != objects_.end() && band == &bands_[found->second.band];
  if (isKnown && change.code != Change::ObjectInserted) {
    place(found->second);
    areas.push_back(onSurface(found->second));
    return areas;
  }
  if (found != objects_.end()) objects_.erase(found);
  if (!band) return areas;
  readObjects(size_t(band - bands_.data()));  // The drawing order of its other objects has changed too.
  // What stands in a cross-tab is not listed. The cross-tab may have another size now, so all of the band is
  // painted.
  const bool isInside = !objects_.contains(change.object.get());
  areas.push_back(isInside ? Rect{0, band->top, kFar, band->bottom()} : boxOf(change.object));
  return areas;
}

// ---- Places

Size Bands::size() const {
  return bands_.empty() ? Size{} : Size{bands_[0].section.Width(), bands_.back().bottom()};
}

Size Bands::reach() const {
  Size all = size();
  const int32_t paper = all.cx;
  for (const auto& [key, placed] : objects_)
    if (placed.box.left >= paper) all.cx = std::max(all.cx, placed.box.right);
  return all;
}

const Band* Bands::bandAt(int32_t y) const {
  const auto below = std::ranges::upper_bound(bands_, y, {}, &Band::top);
  return bands_.empty() ? nullptr : below == bands_.begin() ? &bands_[0] : &*std::prev(below);
}

const Band* Bands::bandOf(const Section& section) const {
  const auto found = std::ranges::find(bands_, section, &Band::section);
  return found == bands_.end() ? nullptr : &*found;
}

const Band* Bands::bandOf(const ReportObject& object) const {
  ComPtr<ISection> section;
  const bool isThere = object && succeeded(object.get()->get_Parent(section.out()));
  return isThere ? bandOf(Section(section)) : nullptr;
}

std::optional<Place> Bands::placeAt(Point at) const {
  const Band* band = bandAt(at.y);
  if (!band) return {};
  return Place{band->section, {at.x, std::clamp(at.y - band->top, 0, band->height)}};
}

// A rectangle that ends on the edge between two sections ends in the upper one. So the section is sought for
// its last twip, and the end lies one twip lower.
Span Bands::spanOf(const Rect& area) const {
  const Place start = *placeAt(area.topLeft());
  if (area.top == area.bottom) return {start, {start.section, {area.right, start.at.y}}};
  Place end = *placeAt({area.right, area.bottom - 1});
  ++end.at.y;
  return {start, end};
}

Rect Bands::onSurface(const PlacedObject& placed) const {
  return placed.box.moved({0, bands_[placed.band].top});
}

// What stands in a cross-tab has its place in the section, too.
Rect Bands::boxOf(const ReportObject& object) const {
  if (const auto found = objects_.find(object.get()); found != objects_.end())
    return onSurface(found->second);
  const Band* band = bandOf(object);
  if (!band) return {};
  Rect box;
  object.as<client::DReportObject>().getFullRect(box.left, box.top, box.right, box.bottom);
  return box.moved({0, band->top});
}

template <class Drawing>
static Rect endsOf(const Band& band, const Band* endBand, const Drawing& drawing) {
  const int32_t endTop = (endBand ? endBand : &band)->top;
  return {drawing.Left(), band.top + drawing.Top(), drawing.Right(), endTop + drawing.Bottom()};
}

Rect Bands::contentOf(const ReportObject& object) const {
  const Band* band = bandOf(object);
  if (!band) return {};
  if (const auto box = object.as<client::BoxObject>())
    return endsOf(*band, bandOf(box.BottomRightSection()), box);
  if (const auto line = object.as<client::LineObject>()) {
    const Rect ends = endsOf(*band, bandOf(line.EndSection()), line);
    return ends.width() ? Rect{ends.left, ends.top, ends.right, ends.top} : ends;  // level or upright
  }
  Rect content;
  object.as<client::DReportObject>().getContentRect(content.left, content.top, content.right, content.bottom);
  return content.moved({0, band->top});
}

ReportObject Bands::objectAt(Point at) const {
  const Rect around = Rect{at.x, at.y, at.x, at.y}.inflated(kNear, kNear);
  const std::vector<const PlacedObject*> there = objectsIn({&around, 1});
  const auto inBand = [&](const PlacedObject* placed) {
    return at - Point{0, bands_[placed->band].top};
  };
  const auto topmost = std::find_if(there.rbegin(), there.rend(), [&](const PlacedObject* placed) {
    return isHit(*placed, inBand(placed));
  });
  if (topmost == there.rend()) return {};
  const ReportObject held = heldBy(**topmost, inBand(*topmost));
  return held ? held : (*topmost)->object;
}

ReportObject Bands::drawerOf(const ReportObject& object) const {
  if (objects_.contains(object.get())) return object;
  const Rect box = boxOf(object);
  const Point middle{(box.left + box.right) / 2, (box.top + box.bottom) / 2};
  for (const PlacedObject* placed : objectsIn({&box, 1}))
    if (heldBy(*placed, middle - Point{0, bands_[placed->band].top}) == object) return placed->object;
  return {};
}

std::vector<const PlacedObject*> Bands::objectsIn(std::span<const Rect> areas) const {
  std::vector<const PlacedObject*> found;
  for (const Rect& area : areas)
    for (const Band& band : bands_) {
      if (band.top > area.bottom) break;
      const Rect inBand = area.moved({0, -band.top});
      for (size_t row = rowAt(inBand.top); row <= rowAt(inBand.bottom) && row < band.rows.size(); ++row)
        for (const PlacedObject* placed : band.rows[row])
          if (meets(placed->box, inBand)) found.push_back(placed);
    }
  const auto order = [](const PlacedObject* placed) {
    return std::tuple(placed->layer, placed->band, placed->order);
  };
  std::ranges::sort(found, {}, order);  // An object that lies in several rows was found in each.
  found.erase(std::unique(found.begin(), found.end()), found.end());
  return found;
}
