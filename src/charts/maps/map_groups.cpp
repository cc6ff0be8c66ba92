/*
 * Turns groups into lists of regions, so that a map can show each group as one shape. The lists
 * come from the conditions of a report's named groups, or from the members that an OLAP grid shows
 * below the map's groups. groupsOfRegions pairs them with the groups of the bound grid, and
 * ExpandGroupedGrid spreads the values of each group to its regions. bindGroups runs these steps
 * in order: it binds the expanded grid to find the layer of regions, combines their features into
 * a new layer, and binds the grouped grid to that. Groups are addressed by index throughout, so
 * their order must stay that of the grid.
 */
#include "charts/maps/map_groups.h"

#include <unordered_set>

#include "charts/data/olap_value_grid.h"
#include "charts/maps/map_calls.h"
#include "charts/maps/map_renderer.h"
#include "engine/value_grids/node_text.h"
#include "framework/app/message.h"
#include "olap/values/grid_values.h"
#include "platform/base/text.h"
#include "report/objects/group_options.h"
#include "text_ids.h"

namespace vr {
namespace {

// Takes the parts of a condition from its beginning.
class ConditionReader {
 public:
  // Keeps only a view, so the text must outlive the reader.
  explicit ConditionReader(std::string_view text) : rest_(text) {}

  // atEnd() runs first for its side effect: it drops the blanks before the expected part.
  bool take(std::string_view expected) { return !atEnd() && dropBeginning(rest_, expected); }
  // A quote within the text stands there twice.
  std::optional<std::string> takeText() {
    // Blanks before the opening quote are dropped by take(); those within the text are kept.
    const char quote = take("\"") ? '"' : take("'") ? '\'' : '\0';
    if (!quote) return {};
    std::string text;
    while (true) {
      const size_t end = rest_.find(quote);
      if (end == std::string_view::npos) return {};
      text += rest_.substr(0, end);
      rest_.remove_prefix(end + 1);
      // 'Cote d''Ivoire' ends first after "Cote d", but another quote follows: one quote is added,
      // and the search goes on to the end of "Ivoire".
      if (!rest_.starts_with(quote)) return text;
      text += quote;
      rest_.remove_prefix(1);
    }
  }
  bool atEnd() {
    // With nothing but blanks left, the search gives npos; the minimum turns that into the whole
    // length, as remove_prefix must not go past the end.
    rest_.remove_prefix(std::min(rest_.find_first_not_of(" \t\r\n"), rest_.size()));
    return rest_.empty();
  }

 private:
  std::string_view rest_;
};

// `comparison` is what follows the field.
std::optional<std::vector<std::string>> membersIn(std::string_view comparison) {
  ConditionReader reader(comparison);
  const bool isList = reader.take("in") && reader.take("[");
  if (!isList && !reader.take("=")) return {};
  std::vector<std::string> members;
  // Runs once for = "Chile" and twice for in ["Chile", "Peru"]. An empty list gives nothing, since
  // a text is wanted before the first comma.
  do {
    std::optional<std::string> member = reader.takeText();
    if (!member) return {};
    members.push_back(std::move(*member));
  } while (isList && reader.take(","));
  // Anything after the comparison, such as a second condition joined to it, makes this a condition
  // of another kind.
  if ((isList && !reader.take("]")) || !reader.atEnd()) return {};
  return members;
}

}  // namespace

// Tries the comparison after each closing brace until one can be read. For {Share {net}} = "x" the
// first try sees } = "x" and fails; two braces are open and one is closed, so the search goes on,
// and the second try succeeds.
std::optional<std::vector<std::string>> ParseGroupMembers(std::string_view condition) {
  size_t field = 0;
  while (true) {
    const size_t end = condition.find('}', field);
    // A condition without a closing brace is read as a comparison from its beginning.
    if (end == std::string_view::npos) return membersIn(condition.substr(field));
    field = end + 1;
    if (auto members = membersIn(condition.substr(field))) return members;
    // A column may have braces in its own name: "Share {net}".
    const std::string_view name = condition.substr(0, field);
    // As many braces are closed as opened, so the field is complete and what follows it is no list
    // of members.
    if (std::ranges::count(name, '{') <= std::ranges::count(name, '}')) return {};
  }
}

bool UsesMembershipGroups(const RDGroupOptions& options) {
  const RDValueRangeList* groups = options.GetSpecifiedGroups();
  // The test for an empty list is needed because all_of is true for one.
  return options.GetSortDirection() == vrSpecifiedOrder && groups && !groups->ranges.empty() &&
         std::ranges::all_of(groups->ranges, [](const RDValueRange& group) {
           return ParseGroupMembers(group.condition).has_value();
         });
}

// Needs options that have a list of specified groups, as UsesMembershipGroups makes sure.
RegionsByGroup regionsOfNamedGroups(const RDGroupOptions& options) {
  RegionsByGroup regions;
  for (const RDValueRange& named : options.GetSpecifiedGroups()->ranges) {
    const std::vector<std::string> members =
        ParseGroupMembers(named.condition).value_or(std::vector<std::string>());
    // Groups of the same name share one entry, to which each adds its members in turn. A condition
    // that cannot be read still leaves an entry, an empty one.
    std::vector<std::string>& all = regions[named.name];
    all.insert(all.end(), members.begin(), members.end());
  }
  return regions;
}

// The first generation is the level right below the groups. The result stays empty, without an
// error, for data that are not OLAP, with no level below, or when no values come back.
ErrorCode CollectMemberNames(DSRecordReader& reader, const RDValueGridDefinitionBase& data,
                             std::vector<RegionsByGroup>& generations) {
  generations.clear();
  const auto* definition = dynamic_cast<const RDOlapValueGridDefinition*>(&data);
  const size_t below = definition ? definition->GetLevelsBelow(0) : 0;
  if (!below) return 0;
  Ref<DSValueGrid> values;
  if (auto e = GetOlapGridValues(reader, *definition->GetOlapGridObject(), values); e || !values) return e;
  const RDOlapValueGridDefinition::ShownDimension shown = *definition->GetShownDimension(0);
  generations.resize(below);
  // One set for each generation, so a name may stand in two generations but only once in either.
  std::vector<std::unordered_set<std::string>> known(below);
  for (uint32_t i = 0; i < values->GetCount(shown.axis); ++i) {
    const DSGridNode& member = values->GetNode(shown.axis, i);
    // With groups at level 1 and two levels below, levels 2 and 3 pass and go to generations 0 and
    // 1.
    if (member.GetLevel() <= shown.level || member.GetLevel() > shown.level + below) continue;
    const DSGridNode* group = member.GetAncestorAtLevel(uint16_t(shown.level));
    const size_t generation = member.GetLevel() - shown.level - 1;
    const std::string name = TextOfNode(member);
    // A name that stands below several groups belongs to the first of them.
    if (group && known[generation].insert(name).second)
      generations[generation][TextOfNode(*group)].push_back(name);
  }
  return 0;
}

// Gives one entry for each group of the grid, at the same index, which ExpandGroupedGrid relies
// on.
std::vector<RegionGroup> groupsOfRegions(const DSAnalysisGrid& grid, const RegionsByGroup& regions) {
  std::vector<RegionGroup> groups;
  for (size_t i = 0; i < grid.GetGroupCount(); ++i) {
    const std::string& name = grid.GetGroupName(i);
    const auto found = regions.find(name);
    const bool isOneRegion = found == regions.end() || found->second.empty();
    groups.push_back({name, isOneRegion ? std::vector<std::string>{name} : found->second});
  }
  return groups;
}

// The groups must come from groupsOfRegions for this same grid, because their index is used to
// fetch the values.
Ref<DSAnalysisGrid> ExpandGroupedGrid(const DSAnalysisGrid& grid, const std::vector<RegionGroup>& groups) {
  auto regions = makeRef<DSAnalysisGrid>(grid.GetObject());
  // All series are added first and in order, so that a series has the same index in both grids.
  for (size_t series = 0; series < grid.GetSeriesCount(); ++series)
    regions->AddSeries(grid.GetSeriesName(series));
  for (size_t group = 0; group < groups.size(); ++group)
    for (const std::string& member : groups[group].members) {
      // A region that two groups name gets one row: with 5 from one and 3 from the other it has 8.
      // A missing value adds nothing, so it does not become a zero.
      const size_t region = regions->FindOrAddGroup(member);
      for (size_t series = 0; series < grid.GetSeriesCount(); ++series)
        if (const auto value = grid.GetValue(group, series)) regions->AddNumber(region, series, *value);
    }
  return regions;
}

namespace mapDrawing {

// Finds the layer of the single regions first, and makes one of groups from it.
ErrorCode DSMapControlBase::bindGroups(const RegionsByGroup& regions, const std::string& groupedBy) {
  // Holds the grouped grid while grid_ stands for the expanded one. It is put back before the
  // second binding, also after an error.
  const Ref<const DSAnalysisGrid> groupGrid = grid_;
  const std::vector<RegionGroup> groups = groupsOfRegions(*groupGrid, regions);
  const std::string layerName = resourceText(textId::groupsOf) + groupedBy;

  grid_ = ExpandGroupedGrid(*groupGrid, groups);
  ErrorCode e = BindDataset(instance_->boundLayer);
  if (!e && !attempt([&] { CombineGroupRegions(groups, layerName); })) e = QMSetError(error::notSupported);
  grid_ = groupGrid;
  if (!e) e = BindDataset(layerName);
  return e;
}

void DSMapControlBase::CombineGroupRegions(const std::vector<RegionGroup>& groups,
                                           const std::string& layerName) {
  // Several features may bear the same name; a multimap keeps the keys of all of them.
  std::unordered_multimap<std::string, int32_t> keys;
  readRegionNames();
  // Keys count from 1 in the order of the names read just before: the first name has key 1.
  for (size_t i = 0; i < instance_->regionNames.size(); ++i)
    keys.emplace(instance_->regionNames[i], int32_t(i + 1));

  constexpr int32_t kOnTop = 1;
  const auto combined =
      layers().object<Layer>(Layers::Create, {layerName, "", kOnTop, kNameLength, Variant::missing()});
  const auto factory = control_.object<FeatureFactory>(Control::FeatureFactory);
  for (const RegionGroup& group : groups) {
    const auto regions = themeLayer_.object<Features>(Layer::NewFeatures);
    for (const std::string& member : group.members)
      for (auto [key, last] = keys.equal_range(instance_->GetRegionOf(member)); key != last; ++key)
        regions.call(Features::AddByKey, {key->second});
    // A group none of whose members is on the layer gets no feature, and Combine is not called
    // with an empty set.
    if (itemsOf<Feature>(regions).empty()) continue;
    const auto feature = factory.object<Feature>(FeatureFactory::Combine, {regions});
    // The new feature bears the group's name, by which the grouped grid can find it.
    feature.put(Feature::Name, group.name);
    combined.call(Layer::AddFeature, {feature});
  }
}

}  // namespace mapDrawing
}  // namespace vr
