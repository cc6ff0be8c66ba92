// Which layer has the regions of the values, and what the map shows of it.
#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/group_value_grid.h"
#include "charts/data/olap_value_grid.h"
#include "charts/data/standard_value_grid.h"
#include "charts/maps/map_calls.h"
#include "charts/maps/map_renderer.h"
#include "olap/grid/olap_grid_object.h"

namespace vr::mapDrawing {
namespace {

constexpr char kDatasetName[] = "Brenlow Vantrel Reports Dataset";
constexpr int16_t kMatchThreshold = 10;
constexpr double kTitlePoints = 27;

// What the values of a series are; null if their field has gone. Two conditions share the first summary.
const RDFieldDefinition* summaryOf(const RDValueGridDefinitionBase& data, size_t series) {
  if (auto* own = dynamic_cast<const RDStandardValueGridDefinition*>(&data))
    return own->GetSummaryField(own->GetConditionCount() < 2 ? series : 0);
  if (auto* crossTab = dynamic_cast<const RDCrossTabValueGridDefinition*>(&data))
    return crossTab->GetSummarizedField();
  const auto* cube = dynamic_cast<const RDOlapValueGridDefinition*>(&data);
  const RDOlapGridObject* grid = cube ? cube->GetOlapGridObject() : nullptr;
  return grid ? grid->GetDefinition().GetSummaryField(0) : nullptr;
}

std::string nameOf(const RDFieldDefinition* field) {
  return field ? field->GetName() : std::string();
}

// A region may have two names, "Algeria" and "DZA", and so the values of two groups. A median, for example,
// does not follow from those of two groups; their average lies between them.
FieldTotal totalOfRegion(const RDFieldDefinition* summary) {
  const auto* summarized = dynamic_cast<const RDSummaryFieldDefinitionBase*>(summary);
  switch (summarized ? summarized->GetSummaryOperation() : vrSTSum) {
    case vrSTSum:
    case vrSTCount:
    case vrSTDistinctCount:
    case vrSTDPercentage: return Sum;
    case vrSTMaximum: return Largest;
    case vrSTMinimum: return Smallest;
    default: return Average;
  }
}

MapObject<FieldList> fieldsOf(const DSAnalysisGrid& grid, const RDValueGridDefinitionBase& data) {
  const auto fields = createMapObject<FieldList>(kFieldList);
  fields.call(FieldList::Add, {"", "", int16_t(Single), Variant::missing()});
  const auto add = [&](const std::string& name, size_t series) {
    const std::string shown = name.empty() ? " " : name;
    fields.call(FieldList::Add,
                {shown, shown, int32_t(totalOfRegion(summaryOf(data, series))), int32_t(Numeric)});
  };
  const size_t count = std::min(grid.GetSeriesCount(), size_t(kMostValues));
  for (size_t i = 0; i < count; ++i) add(grid.GetSeriesName(i), i);
  if (!count) add(nameOf(summaryOf(data, 0)), 0);
  return fields;
}

}  // namespace

// The layer that is asked for if it has any of the regions, else the one that has most of them.
int16_t DSMapControlBase::ChooseLayer(const std::vector<MapObject<Match>>& matches) {
  struct Candidate {
    bool isWanted;
    double percent, rows;
    auto operator<=>(const Candidate&) const = default;
  };
  std::vector<std::string> names;
  std::vector<Candidate> candidates;
  for (const auto& match : matches) {
    names.push_back(match.text(Match::Name));
    const double rows = match.number(Match::Rows);
    const bool isWanted = !wantedLayer_.empty() && names.back() == wantedLayer_ && rows > 0;
    candidates.push_back({isWanted, match.number(Match::Percent), rows});
  }
  if (instance_->candidateLayers.empty()) instance_->candidateLayers = std::move(names);
  return int16_t(std::ranges::max_element(candidates) - candidates.begin() + 1);
}

ErrorCode DSMapControlBase::BindDataset(const std::string& wantedLayer) {
  const bool bound = attempt([&] {
    wantedLayer_ = wantedLayer;
    instance_->unmatchedNames.clear();
    const auto datasets = control_.object<Datasets>(Control::Datasets);
    const Variant omitted = Variant::missing();
    control_.put(Control::MatchThreshold, kMatchThreshold);
    datasets.call(Datasets::RemoveAll);
    dataset_ = datasets.object<Dataset>(Datasets::Add, {kAsksForRows, "", kDatasetName, int32_t(kRegionField),
                                                        omitted, omitted, fieldsOf(*grid_, data()), omitted});
    themeLayer_ = dataset_.object<Layer>(Dataset::Layer);

    for (const auto& layer : itemsOf<Layer>(layers())) {
      if (!layer.number(Layer::HasOwnStyle)) continue;
      const auto look = layer.object<Style>(Layer::Style);
      look.put(Style::RegionColour, int32_t(rgb(0xC0, 0xC0, 0xC0)));
      layer.put(Layer::Style, look);
    }
    showTitle();
    control_.put(Control::BackColour, int32_t(rgb(0xFF, 0xFF, 0xFF)));
  });
  return bound ? 0 : QMSetError(error::notSupported);
}

// Binds the values to a layer, and shows it with its theme. The layer is one made for the report's named
// groups, or the one that the map showed last, or the one that fits best. Binding adds a layer that the
// control does not hold yet, so those of another map are removed first, by an empty text as the geoset.
ErrorCode DSMapControlBase::BuildMap() {
  if (!mustBuild_ || !grid_ || !instance_->GetMapObject().GetValueGridDefinition()) return 0;
  mustBuild_ = false;
  bool isNew = geoset().GetLayers().empty();
  const auto* grouped = dynamic_cast<const RDGroupValueGridDefinition*>(&data());
  const RDGroupOptions* groups = grouped ? grouped->GetConditionOptions(0) : nullptr;
  const bool hasGroups = groups && UsesMembershipGroups(*groups);
  const DSMapLayer* stored = hasGroups ? nullptr : shownThemeLayer();
  if (!stored) attempt([&] { control_.put(Control::Geoset, ""); });

  ErrorCode unbound = hasGroups
                          ? bindGroups(regionsOfNamedGroups(*groups), nameOf(groups->GetConditionField()))
                      : stored ? BindDataset(stored->name)
                               : BindDataset(instance_->boundLayer);
  if (stored && !unbound && !shownThemeLayer()) {  // The values belong to regions of another map now.
    stored = nullptr;
    isNew = true;
    geoset().RemoveAllLayers();
    attempt([&] { control_.put(Control::Geoset, ""); });
    unbound = BindDataset(instance_->boundLayer);
  }
  const auto* cube = dynamic_cast<const RDOlapValueGridDefinition*>(&data());
  const RegionsByGroup* members = cube && !unbound && !hasRegions() ? findRegionsBelow() : nullptr;
  if (members) {
    attempt([&] { control_.put(Control::Geoset, ""); });
    unbound = bindGroups(*members, cube->GetDimensionNames()[0]);
  }
  instance_->drawable = !unbound;
  if (unbound) return unbound;
  attempt([&] {
    showLayer();
    // The view in which the map was left suits no other layer.
    if (!isNew && (stored || hasGroups || members)) ApplyView();
    BuildTheme();
    readRegionNames();
    if (!isNew) return;
    CaptureLayers();
    instance_->firstCentre = geoset().centre;
    CenterOnData();
  });
  return 0;
}

bool DSMapControlBase::hasRegions() const {
  return instance_->unmatchedNames.size() < grid_->GetGroupCount();
}

// Members of a cube may lie above the regions that maps know. Null if no generation below has any; then the
// members themselves are bound again. BindDataset takes the values from `grid_`, so that changes meanwhile.
const RegionsByGroup* DSMapControlBase::findRegionsBelow() {
  const Ref<const DSAnalysisGrid> shown = grid_;
  const std::vector<RegionsByGroup>& generations = instance_->membersBelow;
  const auto found = std::ranges::find_if(generations, [&](const RegionsByGroup& members) {
    grid_ = ExpandGroupedGrid(*shown, groupsOfRegions(*shown, members));
    return !BindDataset(instance_->boundLayer) && hasRegions();
  });
  grid_ = shown;
  if (found != generations.end()) return &*found;
  if (!generations.empty()) static_cast<void>(BindDataset(instance_->boundLayer));
  return nullptr;
}

// Null if the control shows another layer than the geoset names, since that is gone.
const DSMapLayer* DSMapControlBase::shownThemeLayer() const {
  const DSMapLayer* wanted = geoset().GetThemeLayer();
  return wanted && themeLayer_ && themeLayer_.text(Layer::File) == wanted->file ? wanted : nullptr;
}

// Hit tests need them when the control holds only the layer.
void DSMapControlBase::readRegionNames() {
  instance_->regionNames.clear();
  const auto rows = int32_t(dataset_.number(Dataset::RowCount));
  for (int32_t row = 1; row <= rows; ++row)
    instance_->regionNames.push_back(dataset_.text(Dataset::Value, {row, int32_t(kRegionField)}));
}

void DSMapControlBase::showTitle() {
  control_.put(Control::TitleText, style().title);
  setTextSize(control_.object<Title>(Control::Title).object<Style>(Title::TextStyle), kTitlePoints);
}

// The whole layer with the values, in its proportions.
void DSMapControlBase::showLayer() {
  constexpr double kMostAspect = 20;
  // The control only keeps this coordinate system: all maps have the same.
  DSMapCoordSys plane{.kind = kPlainPlane, .units = kMetres, .bounds = {-10, -10, 10, 10}};
  plane.transform = {kMetres, {1, 0, 0, 0, 1, 0}};
  for (Control coordinates : {Control::DisplayCoords, Control::NumericCoords})
    control_.put(coordinates, madeCoordSys(plane));
  const auto bounds = themeLayer_.object<Rectangle>(Layer::Bounds);
  const RectF box = boxOf(bounds);
  const double aspect = box.width() / box.height();
  // A single point has no width and height; its map is square.
  instance_->mapAspect = aspect > 0 ? std::clamp(aspect, 1 / kMostAspect, kMostAspect) : 1;
  resize(instance_->mapAspect);
  control_.put(Control::Bounds, bounds);
}

// Moves the view to the regions that have data, as far as the layers reach.
void DSMapControlBase::CenterOnData() {
  const auto rows = int32_t(dataset_.number(Dataset::RowCount));
  if (rows >= kLargeDataset) return;
  const auto withData = themeLayer_.object<Features>(Layer::NewFeatures);
  for (int32_t row = 1; row <= rows; ++row)
    if (!instance_->regionNames[size_t(row) - 1].empty()) withData.call(Features::AddByKey, {row});
  if (itemsOf<Feature>(withData).empty()) return;

  std::optional<RectF> limits;
  for (const auto& layer : itemsOf<Layer>(layers())) {
    const RectF box = boxOf(layer.object<Rectangle>(Layer::Bounds));
    if (!limits) limits = box;
    limits = RectF{std::min(limits->left, box.left), std::min(limits->top, box.top),
                   std::max(limits->right, box.right), std::max(limits->bottom, box.bottom)};
  }
  const auto middle = [](double from, double to, double least, double most, double extent) {
    const double centre = (from + to) / 2;
    if (centre + extent / 2 > most) return most - extent / 2;
    return std::max(centre, least + extent / 2);
  };
  const RectF data = boxOf(withData.object<Rectangle>(Features::Bounds));
  const RectF layer = boxOf(themeLayer_.object<Rectangle>(Layer::Bounds));
  control_.put(Control::CentreX, middle(data.left, data.right, limits->left, limits->right, layer.width()));
  control_.put(Control::CentreY, middle(data.top, data.bottom, limits->top, limits->bottom, layer.height()));
  captureView();
}

}  // namespace vr::mapDrawing
