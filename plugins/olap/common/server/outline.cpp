/*
 * Shows the cube's dimensions as trees with a single top. The measures lie side by side in the
 * cube, so their top is a place whose member is kNoMember, and generation() and generationCount()
 * add one there through isFlat(). Parents, ancestors, levels and the name lists all build on these
 * two, so the shift must stay in them alone. Selections gather a member with its descendants and
 * then strike out what the code does not want. Names that lead nowhere end in failOnMember(),
 * which throws.
 */
#include "plugins/olap/common/server/outline.h"

#include <algorithm>

#include "framework/base/text.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/olap/common/cube/to_date.h"
#include "report/needs/olap_member_api.h"

namespace vr::olap_server {

using cells::Failure;

void Outline::failOnMember(uint32_t i, std::string_view name) const {
  throw Failure(DriverCode::Failed, cubeText::noMember, {dimension(i).name, name});
}

std::optional<uint32_t> Outline::findDimension(std::string_view name) const {
  const cube::Dimension* found = cube_->findDimension(name);
  if (!found) return {};
  // The cube answers with a pointer into its own array of dimensions, so the distance from the
  // start of the array is the index.
  return uint32_t(found - cube_->dimensions().data());
}

std::optional<MemberPlace> Outline::find(std::string_view name) const {
  // The order decides between equal names: a member wins over the measures' dimension, and that
  // over a variable.
  if (const auto found = cube_->findMember(name)) return found;
  const std::string wanted = lowerText(name);
  if (lowerText(dimension(cube_->measures()).name) == wanted) return MemberPlace{cube_->measures()};
  // The value is looked up among the cube's members only, so a variable whose value names another
  // variable is not followed.
  for (const auto& [variable, value] : cube_->definition().variables)
    if (lowerText(variable) == wanted) return cube_->findMember(value);
  return {};
}

// ---- One member

const std::string& Outline::name(MemberPlace place) const {
  const cube::Dimension& all = dimension(place.dimension);
  return place.member == kNoMember ? all.name : all[place.member].name;
}

const std::string& Outline::alias(MemberPlace place) const {
  const bool has = place.member != kNoMember && !dimension(place.dimension)[place.member].alias.empty();
  return has ? dimension(place.dimension)[place.member].alias : name(place);
}

uint16_t Outline::generation(MemberPlace place) const {
  if (place.member == kNoMember) return 1;
  // isFlat counts as 0 or 1: a measure that the cube has on generation 1 is on 2 here, below the
  // top.
  return uint16_t(dimension(place.dimension)[place.member].generation + isFlat(place.dimension));
}

uint16_t Outline::generationCount(uint32_t i) const {
  return uint16_t(dimension(i).generationNames.size() + isFlat(i));
}

std::optional<MemberPlace> Outline::parent(MemberPlace place) const {
  // This also keeps kNoMember from being used as an index in the next line, as the top above the
  // measures has generation 1.
  if (generation(place) == 1) return {};
  return MemberPlace{place.dimension, dimension(place.dimension)[place.member].parent};
}

std::optional<MemberPlace> Outline::ancestor(MemberPlace place, uint16_t wanted) const {
  // With these bounds the loop stops at generation 1 at the latest, so parent() is never empty
  // when it is dereferenced. From generation 4 to a wanted 2 it takes two steps.
  if (wanted == 0 || wanted > generation(place)) return {};
  while (generation(place) > wanted) place = *parent(place);
  return place;
}

std::vector<MemberPlace> Outline::withDescendants(MemberPlace place) const {
  std::vector<MemberPlace> all = {place};
  const bool isTop = place.member == kNoMember;
  // Descendants follow their member without a gap, up to its end: member 3 with end 7 has 4, 5 and
  // 6. The top above the measures takes the whole dimension from 0.
  const MemberIndex end =
      isTop ? dimension(place.dimension).size() : dimension(place.dimension)[place.member].end;
  for (MemberIndex i = isTop ? 0 : place.member + 1; i < end; ++i)
    if (cube_->isShown({place.dimension, i})) all.push_back({place.dimension, i});
  return all;
}

std::vector<MemberPlace> Outline::children(MemberPlace above) const {
  // Below this top everything is a direct child, so the descendants without the first entry, the
  // top itself, are the answer.
  if (above.member == kNoMember) {
    std::vector<MemberPlace> all = withDescendants(above);
    all.erase(all.begin());
    return all;
  }
  std::vector<MemberPlace> all;
  const cube::Dimension& tree = dimension(above.dimension);
  if (isFlat(above.dimension)) return all;
  for (MemberIndex i = tree.firstChild(above.member); i != kNoMember; i = tree.nextSibling(i))
    if (cube_->isShown({above.dimension, i})) all.push_back({above.dimension, i});
  return all;
}

// ---- Generations and levels

std::vector<std::string> Outline::generationNames(uint32_t i) const {
  std::vector<std::string> names;
  for (int generation = 1; generation <= generationCount(i); ++generation)
    names.push_back("Gen" + std::to_string(generation) + ',' + dimension(i).name);
  return names;
}

std::vector<std::string> Outline::levelNames(uint32_t i) const {
  std::vector<std::string> names;
  for (int level = 0; level < generationCount(i); ++level)
    names.push_back("Lev" + std::to_string(level) + ',' + dimension(i).name);
  return names;
}

std::vector<MemberPlace> Outline::membersNamed(uint32_t i, std::string_view text) const {
  const std::string wanted = lowerText(text);
  const auto placeIn = [&](const std::vector<std::string>& names) {
    return std::ranges::find(names, wanted, [](const std::string& name) { return lowerText(name); }) -
           names.begin();
  };
  // Both name lists have this length, so a position equal to it means that the name was not found.
  const ptrdiff_t count = generationCount(i);
  const ptrdiff_t fromTop = placeIn(generationNames(i)), fromLeaves = placeIn(levelNames(i));
  if (fromTop == count && fromLeaves == count) failOnMember(i, text);
  // Generations count from 1 at the top, levels from 0 at the leaves. Of 4 generations, Gen2
  // stands at position 1 and gives 2; Lev1 also stands at position 1 and gives 4 - 1 = 3.
  const ptrdiff_t wantedGeneration = fromTop < count ? fromTop + 1 : count - fromLeaves;
  std::vector<MemberPlace> all = members(i);
  std::erase_if(all, [&](MemberPlace place) { return generation(place) != wantedGeneration; });
  return all;
}

// ---- Selections

std::vector<MemberPlace> Outline::selected(uint32_t i, std::string_view text, uint16_t code,
                                           uint16_t wantedGeneration) const {
  if (code == olapCode::Generation || code == olapCode::Level) return membersNamed(i, text);
  const auto found = find(text);
  if (!found || found->dimension != i) failOnMember(i, text);
  const auto isSelected = [&](MemberPlace place) {
    // The parent of a top member is empty and so never equals the member found, which has a value
    // here.
    const bool isFound = place == found, isChild = parent(place) == found;
    switch (code) {
      case olapCode::Children: return isChild;
      case olapCode::MemberAndChildren: return isChild || isFound;
      // The list to be filtered holds only the member and its descendants, so leaving out the
      // member is enough.
      case olapCode::Descendants: return !isFound;
      case olapCode::MemberAndDescendants: return true;
      case olapCode::ChildrenAtGeneration:
      case olapCode::DescendantsAtGeneration: return !isFound && generation(place) == wantedGeneration;
      default: return isFound;
    }
  };
  std::vector<MemberPlace> all = withDescendants(*found);
  std::erase_if(all, [&](MemberPlace place) { return !isSelected(place); });
  return all;
}

ShownMember Outline::shown(MemberPlace place) const {
  ShownMember member{name(place), alias(place), {}, place.member, generation(place)};
  if (place.member != kNoMember) member.members = {place.member};
  return member;
}

ShownMember Outline::seriesToDate(uint32_t i, std::string_view text) const {
  const size_t open = text.find('(');
  const std::string_view series = text.substr(0, open);
  std::string_view last = open == text.npos ? "" : text.substr(open + 1);
  // Only one parenthesis is taken off, so a member whose own name ends in one keeps it: "Y-T-D(May
  // (plan))" asks for "May (plan)".
  if (last.ends_with(')')) last.remove_suffix(1);
  const auto found = find(last);
  for (const cube::ToDateSeries& known : cube::toDateSeries(dimension(i))) {
    if (lowerText(known.name) != lowerText(series) || !found || found->dimension != i) continue;
    std::vector<MemberIndex> members = cube::membersToDate(dimension(i), known, found->member);
    if (members.empty()) break;
    // The generation is that of the series, not of the last member, because the members are shown
    // as one.
    return {std::string(text), std::string(text), std::move(members), found->member, known.generation};
  }
  failOnMember(i, text);
}

}  // namespace vr::olap_server
