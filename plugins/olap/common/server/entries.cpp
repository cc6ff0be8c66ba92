// The entries for outlines and members (olap_api.h) that the engine calls.
#include <limits>

#include "database/drivers/olap_api.h"
#include "framework/base/text.h"
#include "plugins/olap/common/cube/to_date.h"
#include "plugins/olap/common/server/cube_session.h"
#include "report/needs/olap_member_api.h"

namespace vr::olap_server {
namespace {

using cells::answer;
using cells::Failure;
using Texts = std::vector<std::string>;

// All members have one alias table.
constexpr char kAliasTable[] = "Default";

// Sets the caller's pointer to null, so that a second call with the same variable does nothing.
// The count must be the one the list was made with, as the array does not know its own length.
void freeTexts(size_t count, char**& texts) {
  for (size_t i = 0; texts && i < count; ++i) freeDriverText(&texts[i]);
  delete[] std::exchange(texts, nullptr);
}

// Texts for the engine, until it gets them: a fetch hands out all of its lists or none.
struct TextsDeleter {
  // Must be set as soon as the array exists. While it is 0, only the array would be freed and not
  // the texts in it.
  size_t count = 0;
  void operator()(char** texts) const { freeTexts(count, texts); }
};
using NewTexts = std::unique_ptr<char*[], TextsDeleter>;

NewTexts newTexts(const Texts& texts) {
  // The empty parentheses fill the array with nulls. If making a text throws halfway, the deleter
  // goes over the full count and meets nulls instead of random pointers in the rest.
  NewTexts list(new char*[texts.size()]());
  list.get_deleter().count = texts.size();
  std::ranges::transform(texts, list.get(), newDriverText);
  return list;
}

template <class Count>
Count countOf(size_t size) {
  // For a uint16_t, 65535 still passes and 65536 is refused. A plain cast would turn the latter
  // into 0, and the engine would see an empty list.
  if (size > std::numeric_limits<Count>::max()) throw Failure(DriverCode::Failed, cubeText::tooLarge);
  return Count(size);
}

// Runs `make` and hands out its texts with their count. The outputs are cleared first, so that
// they hold zero and null when `make` throws.
template <class Count>
DriverCode fetchTexts(Count* count, char*** texts, DriverMessage message, auto make) {
  *count = 0;
  *texts = nullptr;
  return answer(message, [&] {
    const Texts made = make();
    // Checked before the list is made. The outputs are set last, after everything that can throw,
    // so a list never goes out without its count.
    const auto size = countOf<Count>(made.size());
    *texts = newTexts(made).release();
    *count = size;
  });
}

// The same with a second list, which `make` gets to fill.
template <class Count>
DriverCode fetchTextPairs(Count* count, char*** firsts, char*** seconds, DriverMessage message, auto make) {
  *seconds = nullptr;
  // Holds the second list until the first one has been handed out. If that fails, the list is
  // freed here and the engine sees null. Both lists share one count, so `make` has to put as many
  // texts into the second as it returns for the first.
  NewTexts others;
  const DriverCode code = fetchTexts(count, firsts, message, [&] {
    Texts second;
    Texts first = make(second);
    others = newTexts(second);
    return first;
  });
  if (code == DriverCode::Ok) *seconds = others.release();
  return code;
}

template <class Count>
DriverCode freeTextList(Count* count, char*** texts) {
  // The old count is used for freeing and the caller's is set to 0 in the same step. Where two
  // lists share a count, the other one must therefore be freed before this call.
  freeTexts(std::exchange(*count, Count(0)), *texts);
  return DriverCode::Ok;
}

DriverCode fetchText(char** text, DriverMessage message, auto make) {
  *text = nullptr;
  return answer(message, [&] { *text = newDriverText(make()); });
}

DriverCode freeText(char** text) {
  freeDriverText(text);
  return DriverCode::Ok;
}

// Joins the names that `namesOf` gives for a dimension into one text, with tabs between them: A, B
// and C become "A\tB\tC". The entries that use this get no session handle, so the session comes
// from the calling thread's list.
DriverCode fetchDimensionNames(const char* dimension, char** names, DriverMessage message,
                               Texts (Outline::*namesOf)(uint32_t) const) {
  return fetchText(names, message, [&] {
    // The session has to stay in a variable. The thread's list holds weak pointers only, and
    // `outline` is a reference into the session.
    const auto session = CubeSession::latestWith(dimension);
    const auto [outline, place] = session->findDimension(dimension);
    std::string text;
    for (const std::string& name : (outline.*namesOf)(place)) text += (text.empty() ? "" : "\t") + name;
    return text;
  });
}

// ---- Parts of outlines

struct MemberBlock : ExtraMemberInfo {
  // `name` and `alias` point into the strings of the block itself, so a block must stay where it
  // was made: a copy would still point into the strings of the first one.
  MemberBlock(const Outline& outline, MemberPlace place) : ownName(outline.name(place)) {
    const std::string& other = outline.alias(place);
    // An alias that equals the name counts as none, the same rule as in SQLFetchMemberInfo.
    if (other != ownName) ownAlias = other;
    name = ownName.c_str();
    alias = textOrNull(ownAlias);
    generation = outline.generation(place);
    level = outline.level(place);
  }
  const std::string ownName;
  std::string ownAlias;
};

// Pointers to the engine's own output variables, bundled so that they can be passed on together.
// Copying the struct copies the pointers, and writes still reach the engine's variables.
struct OutlineCells {
  uint32_t* pairCount;
  char*** parents;
  char*** children;
  uint16_t* memberCount;
  ExtraMemberInfo*** members;
};

// Hands out the members and the pairs that lead to them. Those above a member must be among the members too.
void handOutOutline(const Outline& outline, const std::vector<MemberPlace>& places, OutlineCells cells) {
  // The two lists run in step: parents[i] is the parent of children[i]. A place without a parent
  // becomes a member but gives no pair, so a top place with two children makes three members and
  // two pairs, and the top's name stands twice among the parents.
  Texts parents, children;
  for (const MemberPlace place : places) {
    const auto parent = outline.parent(place);
    if (!parent) continue;
    parents.push_back(outline.name(*parent));
    children.push_back(outline.name(place));
  }
  // Tested before anything is allocated. There is at most one pair for each place, so the count of
  // pairs fits once this one does.
  const auto memberCount = countOf<uint16_t>(places.size());
  *cells.members = new ExtraMemberInfo*[places.size()]();
  *cells.memberCount = memberCount;
  // The array is filled with nulls and already belongs to the caller with its full count. If a
  // block cannot be made, fetchOutline frees the ones before it, and deleting the nulls after it
  // does nothing.
  for (size_t i = 0; i < places.size(); ++i) (*cells.members)[i] = new MemberBlock(outline, places[i]);
  // Kept in a smart pointer while the children are made, since that can throw. After that nothing
  // can fail, so the pairs are handed out completely or not at all.
  NewTexts parentTexts = newTexts(parents);
  *cells.children = newTexts(children).release();
  *cells.parents = parentTexts.release();
  *cells.pairCount = uint32_t(parents.size());
}

DriverCode freeMembers(uint16_t* count, ExtraMemberInfo*** members) {
  // The blocks were made as MemberBlock and own their strings, so they have to be deleted as that
  // type and not as the ExtraMemberInfo that the engine sees.
  for (size_t i = 0; *members && i < *count; ++i) delete static_cast<MemberBlock*>((*members)[i]);
  delete[] std::exchange(*members, nullptr);
  *count = 0;
  return DriverCode::Ok;
}

DriverCode freePairs(uint32_t* count, char*** parents, char*** children) {
  // The parents go first, because freeTextList sets the shared count to 0 and their texts would
  // then be left allocated.
  freeTexts(*count, *parents);
  return freeTextList(count, children);
}

// Finds the dimension, lets `choose` pick its places and hands them out. `choose` gets the outline
// and the number of the dimension. It must return the places above each chosen one too, as
// handOutOutline expects.
DriverCode fetchOutline(SQLSession session, const char* dimension, OutlineCells cells, DriverMessage message,
                        auto choose) {
  *cells.pairCount = 0;
  *cells.memberCount = 0;
  *cells.parents = *cells.children = nullptr;
  *cells.members = nullptr;
  const DriverCode code = answer(message, [&] {
    const auto [outline, place] = cubeSessionOf(session).findDimension(driverText(dimension));
    handOutOutline(outline, choose(outline, place), cells);
  });
  if (code == DriverCode::Ok) return code;
  // A failure can come when the members are handed out but the pairs are not. Both are taken back,
  // so that a failed call leaves the engine nothing to free.
  freePairs(cells.pairCount, cells.parents, cells.children);
  freeMembers(cells.memberCount, cells.members);
  return code;
}

// The members that a request is about: those that it selects, with all above them.
std::vector<MemberPlace> requested(const Outline& outline, uint32_t dimension,
                                   std::span<const OutlineSelectionEntry* const> requests) {
  // Starts from all members and strikes out the unwanted ones at the end. The result thus keeps
  // the order of the outline and names no place twice, however the requests overlap.
  std::vector<MemberPlace> all = outline.members(dimension);
  // One flag for each member and a last one for the place that has no member. With five members,
  // flags 0 to 4 are theirs and flag 5 belongs to that place.
  std::vector<bool> wanted(outline.cube().dimensions()[dimension].size() + 1);
  // Returns the proxy of vector<bool> and not a bool, so that an assignment to the result changes
  // `wanted`.
  const auto flagOf = [&](MemberPlace place) {
    return wanted[place.member == kNoMember ? wanted.size() - 1 : place.member];
  };
  // Marks a place and all above it. Whatever is marked has its ancestors marked already, so the
  // walk can stop at the first marked place: after one child has marked its parent, a sibling
  // marks only itself. The place must lie in the dimension asked for, because its member number is
  // used as an index here. Hence the test of the dimension after each `outline.find`, which is
  // given a name only.
  const auto want = [&](MemberPlace selected) {
    for (std::optional<MemberPlace> place = selected; place && !flagOf(*place);
         place = outline.parent(*place))
      flagOf(*place) = true;
  };
  for (const OutlineSelectionEntry* request : requests) {
    const std::string name = driverText(request->member);
    // The name is that of a series here, not of a member. The series gives bare member numbers,
    // which become places together with the dimension.
    if (request->code == olapCode::TimeSeries) {
      for (const MemberIndex member : outline.seriesToDate(dimension, name).members)
        want({dimension, member});
    } else if (request->code == olapCode::ChildrenAtGeneration ||
               request->code == olapCode::DescendantsAtGeneration) {
      // The request does not say in which generation they lie, so all descendants are handed out.
      for (const MemberPlace place : outline.selected(dimension, name, olapCode::Descendants, 0)) want(place);
    } else if (request->code == olapCode::AncestorAtGeneration) {
      // Above a whole generation or a series there is no single one, and the name is none of a member.
      if (const auto place = outline.find(name); place && place->dimension == dimension) want(*place);
    } else {
      for (const MemberPlace place : outline.selected(dimension, name, request->code, 0)) want(place);
      // A member is wanted itself, also where its code selects only what lies below it.
      if (const auto place = outline.find(name); place && place->dimension == dimension) want(*place);
    }
  }
  std::erase_if(all, [&](MemberPlace place) { return !flagOf(place); });
  return all;
}

}  // namespace

// ---- Connections and outlines

VR_DRIVER_ENTRY(olap_entry, SQLGetAppDb)
(SQLSession session, char*** applications, char*** databases, uint16_t* count, DriverMessage message) {
  // The databases are the returned list and the applications the second one, the reverse of the
  // parameters' order. Each cube gives one pair, so two cubes of "shop" list "shop" twice.
  return fetchTextPairs(count, databases, applications, message, [&](Texts& owners) {
    Texts names;
    for (const CubeSession::OpenedCube& cube : cubeSessionOf(session).cubes()) {
      names.push_back(cube.outline.cube().name());
      owners.push_back(cubeSessionOf(session).application());
    }
    return names;
  });
}

VR_DRIVER_ENTRY(olap_entry, SQLFreeAppDb)
(char*** applications, char*** databases, uint16_t* count, DriverMessage) {
  freeTexts(*count, *applications);
  return freeTextList(count, databases);
}

// This driver needs nothing of a loaded report's tables.
VR_DRIVER_ENTRY(olap_entry, SQLPassDataFileInfo)(const DataFileInfo*, uint16_t, void*, DriverMessage) {
  return DriverCode::Ok;
}

// A session has read its members already. An outline keeps it alive.
VR_DRIVER_ENTRY(olap_entry, SQLOpenOutline)
(SQLSession session, DriverHandle* outline, DriverFlag, DriverMessage message) {
  *outline = 0;
  // The handle is the address of a shared pointer on the heap, which shares ownership of the
  // session. SQLCloseOutline has to delete it as this same type, or the session is never let go.
  return answer(message, [&] {
    *outline = reinterpret_cast<DriverHandle>(new std::shared_ptr<sql::Session>(sql::sessionOf(session)));
  });
}

VR_DRIVER_ENTRY(olap_entry, SQLCloseOutline)(SQLSession, DriverHandle* outline, DriverFlag, DriverMessage) {
  // The handle is set to 0 before the delete, so closing it a second time deletes a null pointer,
  // which does nothing.
  delete reinterpret_cast<std::shared_ptr<sql::Session>*>(std::exchange(*outline, 0));
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(olap_entry, SQLFetchAllOutlineInfo)
(SQLSession session, const char* dimension, const char*, uint32_t* pairCount, char*** parents,
 char*** children, uint16_t* memberCount, ExtraMemberInfo*** members, DriverMessage message) {
  return fetchOutline(session, dimension, {pairCount, parents, children, memberCount, members}, message,
                      [](const Outline& outline, uint32_t place) { return outline.members(place); });
}

// The unnamed list is what the engine has already. It is given again, since that costs nothing.
VR_DRIVER_ENTRY(olap_entry, SQLFetchPartialOutlineInfo)
(SQLSession session, const char* dimension, const char*, uint32_t, const OutlineSelectionEntry* const*,
 uint32_t wantedCount, const OutlineSelectionEntry* const* wanted, uint32_t* pairCount, char*** parents,
 char*** children, uint16_t* memberCount, ExtraMemberInfo*** members, DriverMessage message) {
  return fetchOutline(session, dimension, {pairCount, parents, children, memberCount, members}, message,
                      [&](const Outline& outline, uint32_t place) {
                        return requested(outline, place, driverArray(wanted, wantedCount));
                      });
}

VR_DRIVER_ENTRY(olap_entry, SQLFreeAllParentChildrenInfo)
(uint32_t* count, char*** parents, char*** children, DriverMessage) {
  return freePairs(count, parents, children);
}

VR_DRIVER_ENTRY(olap_entry, SQLFreeAllExtraMemberInfo)
(uint16_t* count, ExtraMemberInfo*** members, DriverMessage) {
  return freeMembers(count, members);
}

// ---- Dimensions

VR_DRIVER_ENTRY(olap_entry, SQLFetchGenerationNameOfMember)
(const char*, const SQLServerLogOnBlock*, const char* dimension, char** names, DriverMessage message) {
  return fetchDimensionNames(dimension, names, message, &Outline::generationNames);
}
VR_DRIVER_ENTRY(olap_entry, SQLFreeGenerationNameOfMember)(char** names, DriverMessage) {
  return freeText(names);
}

VR_DRIVER_ENTRY(olap_entry, SQLFetchLevelNameOfMember)
(const char*, const SQLServerLogOnBlock*, const char* dimension, char** names, DriverMessage message) {
  return fetchDimensionNames(dimension, names, message, &Outline::levelNames);
}
VR_DRIVER_ENTRY(olap_entry, SQLFreeLevelNameOfMember)(char** names, DriverMessage) {
  return freeText(names);
}

VR_DRIVER_ENTRY(olap_entry, SQLFetchMemberListFromLev)
(const char* dimension, const char* level, uint32_t* count, char*** members, DriverMessage message) {
  return fetchTexts(count, members, message, [&] {
    // Held in a variable for as long as `outline` is used, as in fetchDimensionNames.
    const auto session = CubeSession::latestWith(dimension);
    const auto [outline, place] = session->findDimension(dimension);
    Texts names;
    for (const MemberPlace member : outline.membersNamed(place, level)) names.push_back(outline.name(member));
    return names;
  });
}
VR_DRIVER_ENTRY(olap_entry, SQLFreeMemberListFromLev)(uint32_t* count, char*** members, DriverMessage) {
  return freeTextList(count, members);
}

// A star schema has no attributes that users define.
VR_DRIVER_ENTRY(olap_entry, SQLFetchDimUserAttributes)
(SQLSession, const char*, uint32_t* count, char*** names, DriverMessage) {
  *count = 0;
  *names = nullptr;
  return DriverCode::Ok;
}
VR_DRIVER_ENTRY(olap_entry, SQLFreeDimUserAttributes)(uint32_t* count, char*** names, DriverMessage) {
  return freeTextList(count, names);
}

VR_DRIVER_ENTRY(olap_entry, SQLIsTimeDimension)
(SQLSession session, const char* dimension, DriverFlag* isTime, DriverMessage message) {
  *isTime = 0;
  return answer(message, [&] {
    // The number of a dimension counts within its own cube, so it may only be used with the
    // outline that came with it. If several cubes have a dimension of this name, the first one
    // decides.
    const auto [outline, place] = cubeSessionOf(session).findDimension(dimension);
    *isTime = outline.cube().dimensions()[place].isTime;
  });
}

// ---- Members

VR_DRIVER_ENTRY(olap_entry, SQLFetchMemberInfo)
(SQLSession session, const char* dimension, const char* aliasTable, const char* member, uint16_t* generation,
 uint16_t* level, uint16_t* consolidation, char** alias, char** formula, char** attributes,
 DriverFlag* expenseReporting, DriverFlag* shared, DriverMessage message) {
  *generation = *level = *consolidation = *expenseReporting = *shared = 0;
  *alias = *formula = *attributes = nullptr;
  // Only the generation, the level and perhaps the alias are filled in. The other outputs keep the
  // zeros and nulls from above. The alias comes last as the one text that is allocated, so a
  // failure leaves none behind.
  return answer(message, [&] {
    const auto [outline, place] = cubeSessionOf(session).findMember(member, driverText(dimension));
    *generation = outline.generation(place);
    *level = outline.level(place);
    // Only whether an alias table is given matters, not its name, since there is just one.
    if (aliasTable && outline.alias(place) != outline.name(place))
      *alias = newDriverText(outline.alias(place));
  });
}
VR_DRIVER_ENTRY(olap_entry, SQLFreeMemberInfo)
(char** alias, char** formula, char** attributes, DriverMessage) {
  for (char** text : {alias, formula, attributes}) freeDriverText(text);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(olap_entry, SQLFetchChildrenOfMember)
(SQLSession session, const char* member, uint32_t* count, char*** names, uint32_t** hasChildren,
 const char* aliasTable, DriverHandle, DriverMessage message) {
  *hasChildren = nullptr;
  // Lives outside the lambda so that it is handed out only when the names are. If the fetch fails
  // after the flags were made, they are freed on return.
  std::unique_ptr<uint32_t[]> flags;
  const DriverCode code = fetchTexts(count, names, message, [&] {
    const auto [outline, place] = cubeSessionOf(session).findMember(member);
    const auto children = outline.children(place);
    flags = std::make_unique<uint32_t[]>(children.size());
    Texts texts;
    for (const MemberPlace child : children) {
      // The size of `texts` is the index of the child at hand, so the flag must be set before its
      // name is added.
      flags[texts.size()] = outline.hasChildren(child);
      texts.push_back(aliasTable ? outline.alias(child) : outline.name(child));
    }
    // With 70000 children the count would fit the uint32_t here but reach SQLFreeChildrenOfMember
    // as 4464, and the remaining texts would never be freed. Only the check matters, so the result
    // is dropped.
    countOf<uint16_t>(texts.size());  // Refuses more than the free entry can count.
    return texts;
  });
  if (code == DriverCode::Ok) *hasChildren = flags.release();
  return code;
}
VR_DRIVER_ENTRY(olap_entry, SQLFreeChildrenOfMember)
(uint16_t count, char*** names, uint32_t** hasChildren, DriverMessage) {
  // The count comes by value and cannot be cleared. The names are set to null instead, which makes
  // a second call harmless.
  freeTexts(count, *names);
  delete[] std::exchange(*hasChildren, nullptr);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(olap_entry, SQLFetchDimensionNameOfMember)
(SQLSession session, const char* member, char** dimension, DriverHandle, DriverMessage message) {
  return fetchText(dimension, message, [&] {
    const auto [outline, place] = cubeSessionOf(session).findMember(member);
    return outline.cube().dimensions()[place.dimension].name;
  });
}
VR_DRIVER_ENTRY(olap_entry, SQLFreeDimensionNameOfMember)(char** dimension, DriverMessage) {
  return freeText(dimension);
}

// Null where no member above it lies in that generation.
VR_DRIVER_ENTRY(olap_entry, SQLFetchAncestorNameOfMember)
(SQLSession session, const char* member, uint16_t generation, char** ancestor, DriverMessage message) {
  *ancestor = nullptr;
  // An unknown member is a failure, whereas a missing ancestor is not: the call then succeeds and
  // leaves null.
  return answer(message, [&] {
    const auto [outline, place] = cubeSessionOf(session).findMember(member);
    if (const auto found = outline.ancestor(place, generation))
      *ancestor = newDriverText(outline.name(*found));
  });
}
VR_DRIVER_ENTRY(olap_entry, SQLFreeAncestorNameOfMember)(char** ancestor, DriverMessage) {
  return freeText(ancestor);
}

// ---- The cube as a whole

VR_DRIVER_ENTRY(olap_entry, SQLFetchSubVariables)
(SQLSession session, uint32_t* count, char*** names, char*** values, DriverMessage message) {
  // Name and value are added together, which keeps both lists equally long. A variable that two
  // cubes define appears twice, in the order of the cubes.
  return fetchTextPairs(count, names, values, message, [&](Texts& found) {
    Texts variables;
    for (const CubeSession::OpenedCube& cube : cubeSessionOf(session).cubes())
      for (const auto& [name, value] : cube.outline.cube().definition().variables) {
        variables.push_back(name);
        found.push_back(value);
      }
    return variables;
  });
}
VR_DRIVER_ENTRY(olap_entry, SQLFreeSubVariables)
(uint32_t* count, char*** names, char*** values, DriverMessage) {
  freeTexts(*count, *values);
  return freeTextList(count, names);
}

VR_DRIVER_ENTRY(olap_entry, SQLFetchDTSMembers)
(SQLSession session, uint32_t* count, char*** names, DriverMessage message) {
  // Gathers the series of all dimensions in all cubes of the session. A name that occurs in
  // several of them is repeated.
  return fetchTexts(count, names, message, [&] {
    Texts series;
    for (const CubeSession::OpenedCube& cube : cubeSessionOf(session).cubes())
      for (const cube::Dimension& dimension : cube.outline.cube().dimensions())
        for (const cube::ToDateSeries& one : cube::toDateSeries(dimension)) series.push_back(one.name);
    return series;
  });
}
VR_DRIVER_ENTRY(olap_entry, SQLFreeDTSMembers)(uint32_t* count, char*** names, DriverMessage) {
  return freeTextList(count, names);
}

VR_DRIVER_ENTRY(olap_entry, SQLFetchAliasTables)
(SQLSession session, uint16_t* count, char*** names, DriverMessage message) {
  // One alias anywhere is enough, so the search ends at the first and the list has one entry or
  // none. The return type is spelled out because it cannot be deduced from the braced lists.
  return fetchTexts(count, names, message, [&]() -> Texts {
    for (const CubeSession::OpenedCube& cube : cubeSessionOf(session).cubes())
      for (const cube::Dimension& dimension : cube.outline.cube().dimensions())
        if (std::ranges::any_of(dimension.members,
                                [](const cube::Member& one) { return !one.alias.empty(); }))
          return {kAliasTable};
    return {};
  });
}
VR_DRIVER_ENTRY(olap_entry, SQLFreeAliasTables)(uint16_t* count, char*** names, DriverMessage) {
  return freeTextList(count, names);
}

}  // namespace vr::olap_server
