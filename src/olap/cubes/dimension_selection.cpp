/*
 * Turns the stored selection of a dimension into a member filter for the cube, and learns from the
 * cube which generations the selection covers. GetMembers builds the filter; UpdateGenerations and
 * FindDividedGeneration both rest on it. The range of generations is kept once known, so code that
 * changes the members must call ForgetGenerations before asking again, as SelectLevels does.
 * SelectLevels replaces the members by walking the dimension from its top. The functions at the
 * end search and copy selections and judge the depth of a member by its unique name.
 */
#include "olap/cubes/dimension_selection.h"

#include <algorithm>

#include "framework/base/text.h"
#include "olap/component_api.h"
#include "olap/cubes/component_error.h"
#include "olap/cubes/cube_fields.h"
#include "olap/cubes/top_member.h"
#include "platform/com/bstr.h"

namespace vr {
namespace {

// The largest count that 16 bits hold, 65535. One more member is refused by AddMember.
constexpr size_t kMostMembers = UINT16_MAX;

// Makes one entry for a member and its relation and adds it to the filter. The first step that
// fails ends the work, and its result is returned.
HRESULT addFieldFilter(IOlapMemberFilter& filter, const std::string& uniqueName, int32_t relation,
                       uint32_t mode) {
  ComPtr<IOlapFieldFilter> field;
  HRESULT h = filter.NewFieldFilter(field.out());
  if (succeeded(h)) h = field->Set(Bstr(uniqueName).get(), relation);
  return succeeded(h) ? filter.Add(field.get(), int32_t(mode)) : h;
}

// Adds the members of some generations, each before its descendants.
class LevelWalk {
 public:
  LevelWalk(IOlapDimension& dimension, RDOlapDimensionSelection& selection)
      : dimension_(dimension), selection_(selection) {}

  // Here skipped is the number of generations still to pass over, and depth the number to add
  // below the first one added. With 1 and 1, a top member is passed over, its children are added
  // with 0 and 1, and their children with 0 and 0, where the walk ends.
  ErrorCode Take(IOlapMember& member, int32_t skipped, int32_t depth) {
    if (skipped <= 0) {
      Bstr name;
      if (const HRESULT h = member.GetUniqueName(name.out()); failed(h)) return notWalked(h);
      if (auto e = selection_.AddMember(name.text(), int32_t(OlapRelation::Member))) return e;
      if (depth <= 0) return 0;
    }
    ComPtr<IOlapMember> child;
    // A member without children gives null, for which TakeSiblings does nothing, so a short branch
    // simply ends.
    const HRESULT h = dimension_.GetFirstChild(&member, 0, child.out());
    if (failed(h)) return notWalked(h);
    return skipped > 0 ? TakeSiblings(std::move(child), skipped - 1, depth)
                       : TakeSiblings(std::move(child), 0, depth - 1);
  }

  // Siblings are taken in a loop and only children by recursion, so the stack grows with the
  // generations and not with the number of members.
  ErrorCode TakeSiblings(ComPtr<IOlapMember> member, int32_t skipped, int32_t depth) {
    while (member) {
      if (auto e = Take(*member, skipped, depth)) return e;
      ComPtr<IOlapMember> next;
      const HRESULT h = dimension_.GetNextSibling(member.get(), 0, next.out());
      if (failed(h)) return notWalked(h);
      member = std::move(next);
    }
    return 0;
  }

  // Static because SelectLevels also needs it before there is a walk.
  static ErrorCode notWalked(HRESULT h) { return setComponentError(error::notSupported, h); }

 private:
  IOlapDimension& dimension_;
  RDOlapDimensionSelection& selection_;
};

}  // namespace

ErrorCode RDOlapDimensionSelection::AddMember(std::string uniqueName, int32_t relation) {
  if (members.size() >= kMostMembers) return QMSetError(error::notSupported);
  members.push_back({std::move(uniqueName), relation});
  return 0;
}

void RDOlapDimensionSelection::CopyFrom(const RDOlapDimensionSelection& other) {
  firstGeneration = other.firstGeneration;
  lastGeneration = other.lastGeneration;
  mode = other.mode;
  members = other.members;
}

// The order of members counts. The generations count too, so a selection that has not yet asked
// for them differs from one that has.
bool RDOlapDimensionSelection::Equals(const RDOlapDimensionSelection& other) const {
  return dimension == other.dimension && firstGeneration == other.firstGeneration &&
         lastGeneration == other.lastGeneration && mode == other.mode &&
         std::ranges::equal(members, other.members, [](const OlapMemberItem& a, const OlapMemberItem& b) {
           return a.relation == b.relation && equalInAnyCase(a.uniqueName, b.uniqueName);
         });
}

// ---- What it means in its cube

ErrorCode RDOlapDimensionSelection::GetMembers(IOlapDimension& cubeDimension,
                                               ComPtr<IOlapMemberFilter>& filter) const {
  // The caller's filter stays null unless the whole filter could be built.
  filter = nullptr;
  ComPtr<IOlapMemberFilter> made;
  HRESULT h = cubeDimension.NewMemberFilter(made.out());
  // For all members a single entry without a field filter is enough, and the list of members is
  // not looked at.
  if (succeeded(h) && mode == AllMembers) h = made->Add(nullptr, AllMembers);
  if (failed(h)) return setComponentError(error::dimensionFilterFailed, h);
  if (mode != AllMembers) {
    constexpr auto kMember = int32_t(OlapRelation::Member);
    for (const auto& [name, relation] : members) {
      h = addFieldFilter(*made, name, relation, mode);
      // The component leaves the member itself out of these two relations, though a selection
      // includes it. A member with Children therefore makes two entries, one for its children and
      // one for itself.
      const bool leavesMemberOut =
          relation == int32_t(OlapRelation::Children) || relation == int32_t(OlapRelation::Descendants);
      if (succeeded(h) && leavesMemberOut) h = addFieldFilter(*made, name, kMember, mode);
      if (failed(h)) return setComponentError(error::fieldFilterFailed, h);
    }
  }
  filter = std::move(made);
  return 0;
}

ErrorCode RDOlapDimensionSelection::UpdateGenerations(IOlapDimension& cubeDimension) {
  if (HasGenerations()) return 0;
  ComPtr<IOlapMemberFilter> filter;
  // A failure to build the filter is passed on as the cause of the failed count.
  if (auto e = GetMembers(cubeDimension, filter)) return QMSetError(error::generationCountFailed, e);
  int16_t first = 0, count = 0;
  const HRESULT h = filter->GetGenerationRange(&first, &count);
  if (failed(h)) return setComponentError(error::generationCountFailed, h);
  // Keeps the last generation within 16 bits: a first of 32767 allows a count of 1, but 2 is
  // refused.
  if (first < 1 || count < 1 || count - 1 > INT16_MAX - first)
    return QMSetError(error::generationCountFailed);
  firstGeneration = first;
  // A first generation of 2 and a count of 3 give 4 as the last.
  lastGeneration = int16_t(first + count - 1);
  return 0;
}

ErrorCode RDOlapDimensionSelection::UpdateGenerations(RDOlapDimensionFieldDefinition& field) {
  if (HasGenerations()) return 0;
  ComPtr<IOlapDimension> cubeDimension;
  if (auto e = field.GetDimension(cubeDimension)) return e;
  return UpdateGenerations(*cubeDimension);
}

ErrorCode RDOlapDimensionSelection::FindDividedGeneration(IOlapDimension& cubeDimension,
                                                          int16_t& generation) {
  if (auto e = UpdateGenerations(cubeDimension)) return e;
  // The answer if no generation has several members. With a single generation there is nothing to
  // choose, and the members need not be read.
  generation = firstGeneration;
  if (GetGenerationCount() < 2) return 0;
  ComPtr<IOlapMemberFilter> filter;
  ComPtr<IOlapMemberEnumerator> selected;
  if (auto e = GetMembers(cubeDimension, filter)) return e;
  std::vector<size_t> counts(GetGenerationCount());
  HRESULT h = cubeDimension.EnumerateMembers(filter.get(), selected.out());
  // The pointer is emptied after each round so that Next fills a fresh one. Success without a
  // member marks the end.
  for (ComPtr<IOlapMember> member; succeeded(h); member = nullptr) {
    h = selected->Next(1, member.out());
    if (succeeded(h) && !member) break;
    int16_t place = 0;
    if (succeeded(h)) h = member->GetGeneration(&place);
    // The test also keeps the index inside counts.
    if (succeeded(h) && place >= firstGeneration && place <= lastGeneration)
      ++counts[size_t(place - firstGeneration)];
  }
  if (failed(h)) return setComponentError(error::fieldObjectsFailed, h);
  // With generations 2 to 4 and counts of 1, 1 and 5, the third place is found and the answer is
  // 4.
  const auto divided = std::ranges::find_if(counts, [](size_t count) { return count > 1; });
  if (divided != counts.end()) generation = int16_t(firstGeneration + (divided - counts.begin()));
  return 0;
}

ErrorCode RDOlapDimensionSelection::SelectLevels(IOlapDimension& cubeDimension, int32_t skipped,
                                                 int32_t depth) {
  ComPtr<IOlapMember> top;
  if (const HRESULT h = GetTopMember(cubeDimension, top); !top) return LevelWalk::notWalked(h);
  // The walk fills a separate selection, so if it fails this one keeps its members.
  RDOlapDimensionSelection found;
  LevelWalk walk(cubeDimension, found);
  if (auto e = walk.TakeSiblings(top, skipped, depth)) return e;
  members = std::move(found.members);
  mode = ListedMembers;
  // Without this, UpdateGenerations would see the former range and return at once.
  ForgetGenerations();
  return UpdateGenerations(cubeDimension);
}

// ---- Lists

RDOlapDimensionSelection* FindDimension(const RDOlapSelectionList& selections, std::string_view dimension) {
  for (const Ref<RDOlapDimensionSelection>& selection : selections)
    if (selection->dimension == dimension) return selection.get();
  return nullptr;
}

// The copy is an object of its own, so later changes to one do not reach the other. CopyFrom
// leaves the dimension out, hence the constructor sets it.
Ref<RDOlapDimensionSelection> CopySelection(const RDOlapDimensionSelection& selection) {
  auto copy = makeRef<RDOlapDimensionSelection>(selection.dimension);
  copy->CopyFrom(selection);
  return copy;
}

bool IsMemberPathAtDepth(std::string_view uniqueName, size_t depth) {
  size_t components = 0;  // Each begins with two backslashes.
  // Moving on by two steps over both backslashes of a mark. A name with two marks, such as one for
  // a year and one for its month, has two components and lies at depth 1; a top member has one and
  // lies at depth 0.
  for (size_t at = uniqueName.find('\\'); at != uniqueName.npos; at = uniqueName.find('\\', at + 2))
    ++components;
  return components == depth + 1;
}

}  // namespace vr
