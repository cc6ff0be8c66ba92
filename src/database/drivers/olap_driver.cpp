/*
 * Turns calls on an OlapDriver into calls of the driver library's C entries, and turns the arrays
 * and texts these hand out into standard containers. An operation that receives driver memory runs
 * in three steps: fetch, copy, give back through the matching free entry. A failed fetch returns
 * its code before the copy, so the caller's containers keep their old content. The helpers at the
 * top hold this pattern for pairs, tabbed texts, name lists and outlines, and the operations below
 * mostly choose the entries and order the arguments. Strings go in as borrowed pointers that need
 * to live only for the call.
 */
#include "database/drivers/olap_driver.h"

#include <deque>

#include "framework/options/options_store.h"

namespace vr {

// ---- Taking over what the entries hand out

// The first array decides; where the second is null, the second texts are empty.
static OlapDriver::NamePairs olapNamePairs(const char* const* first, const char* const* second,
                                           size_t count) {
  // A null first array gives no pairs whatever the count says, so a driver that reports a count
  // without an array is never read through null.
  OlapDriver::NamePairs pairs;
  for (size_t i = 0; first && i < count; ++i)
    pairs.emplace_back(driverText(first[i]), driverText(second ? second[i] : nullptr));
  return pairs;
}

// `fetch` gets the arguments and the address of one text, in which tabs separate the names.
template <class Fetch, class Free, class... A>
static ErrorCode takeTabbedNames(OlapDriver::Names& names, const Fetch& fetch, const Free& free,
                                 A... arguments) {
  // The driver's text is taken into a string of our own before it is split, so the split no longer
  // depends on the driver's memory.
  std::string text;
  if (auto e = takeDriverText(
          text, [&](char** out) { return fetch(arguments..., out); }, free))
    return e;
  // Cleared only after the text has arrived: on an error the caller still has the former names.
  names.clear();
  for (size_t start = 0; start < text.size();) {
    // The last name has no tab after it, so find answers npos and min turns that into the end of
    // the text. With "A\tBC" the first round takes 0 to 1, the second 2 to 4, and start becomes 5,
    // which ends the loop.
    const size_t end = std::min(text.find('\t', start), text.size());
    names.push_back(text.substr(start, end - start));
    // Steps over the tab. A tab at the very end adds no empty name, since "A\t" leaves start at 2,
    // the size; two tabs in a row do give an empty name between them.
    start = end + 1;
  }
  return 0;
}

// `fetch` gets the arguments and the addresses of a count and of an array of texts.
template <class Count = uint32_t, class Fetch, class Free, class... A>
static ErrorCode takeNameList(OlapDriver::Names& names, const Fetch& fetch, const Free& free,
                              A... arguments) {
  // The entry writes through the address of this count, so Count must have exactly the width that
  // the entry declares. It can't be deduced from the arguments, which is why a caller with another
  // width names it.
  Count count = 0;
  char** texts = nullptr;
  if (auto e = fetch(arguments..., &count, &texts)) return e;
  // The free entry gets the addresses of the same two variables that the fetch filled, so neither
  // may be changed in between.
  return copyAndFree([&] { names = driverTexts(texts, count); }, [&] { return free(&count, &texts); });
}

// Shared by the full and the partial fetch, which differ only in the arguments before the five
// results. Both kinds of result, pairs and members, come from one call but go back through two
// entries.
template <class Entry, class... A>
ErrorCode OlapDriver::takeOutline(OutlineInfo& outline, const Entry& fetch, A... arguments) {
  uint32_t pairCount = 0;
  char **parents = nullptr, **children = nullptr;
  uint16_t memberCount = 0;
  ExtraMemberInfo** members = nullptr;
  if (auto e = fetch(arguments..., &pairCount, &parents, &children, &memberCount, &members)) return e;
  auto copy = [&] {
    // Assigning a whole new value also empties the member list, so the members pushed below do not
    // pile up on those of an earlier call.
    outline = {olapNamePairs(parents, children, pairCount)};
    for (const ExtraMemberInfo* member : driverArray(members, memberCount))
      if (member) outline.members.push_back(describeMember(*member));
  };
  return copyAndFree(copy, [&] {
    // Both parts are given back before either code is looked at; returning early on the first
    // failure would leave the members with the driver. If both fail, the code for the pairs is the
    // one reported.
    const ErrorCode pairsFreed = freePairs_(&pairCount, &parents, &children);
    const ErrorCode membersFreed = freeMembers_(&memberCount, &members);
    return pairsFreed ? pairsFreed : membersFreed;
  });
}

// ---- Connections and outlines

void OlapDriver::ApplyDatabaseOptions(SQLServerLogOnBlock& logOn) const {
  // The base class goes first, so the values set below stand over anything it puts into the same
  // fields.
  PhysSQLDriver::ApplyDatabaseOptions(logOn);
  // A log-on block may come without open options, and then there is nowhere to put the OLAP
  // settings.
  if (!logOn.openOptions) return;
  const DatabaseOptionsGroup& options = GetDatabaseOptions();
  SQLOpenOptions& open = *logOn.openOptions;
  open.indentGenOffset = options.IndentGenOffset;
  open.olapDecimals = options.OlapDeciamlsReturn;
  open.suppressMissing = options.SuppressMissing;
  open.suppressZero = options.SuppressZero;
  open.olapGenerationCount = options.olapGenerationCount;
  open.storeOutline = options.StoreOutline;
  open.useRegularAPI = options.UseRegularAPI;
}

// The applications array decides how many pairs there are. Here the count is 16 bits wide and
// comes last, both in the fetch and in the free call.
ErrorCode OlapDriver::SQLGetAppDb(SQLSession session, NamePairs& applicationsAndDatabases) {
  char **applications = nullptr, **databases = nullptr;
  uint16_t count = 0;
  if (auto e = fetchApplications_(session, &applications, &databases, &count)) return e;
  return copyAndFree([&] { applicationsAndDatabases = olapNamePairs(applications, databases, count); },
                     [&] { return freeApplications_(&applications, &databases, &count); });
}

ErrorCode OlapDriver::SQLFetchEssbaseConnectInfo(SQLSession session, OlapConnection& connection) {
  // The caller owns these buffers, so nothing has to be given back. They start zeroed, which
  // leaves an empty text where the driver writes nothing, and one size is passed for all four.
  char server[kLogOnTextSize] = {}, application[kLogOnTextSize] = {};
  char database[kLogOnTextSize] = {}, user[kLogOnTextSize] = {};
  if (auto e = fetchCubeConnection_(session, server, application, database, user, kLogOnTextSize)) return e;
  connection = {bufferText(server), bufferText(application), bufferText(database), bufferText(user)};
  return 0;
}

// The table block exists only until the entry returns, and it is built inside the guarded call,
// together with the call that uses it.
ErrorCode OlapDriver::SQLPassDataFileInfo(const TableDescription& table, uint16_t tableCount, void* context) {
  return guarded([&] {
    const TableBlock block(table, GetFieldLayout());
    return passTable_(&block, tableCount, context);
  });
}

ErrorCode OlapDriver::SQLOpenOutline(SQLSession session, DriverHandle& outline, bool forBrowsing) {
  // Set before the call, so the caller does not keep an old handle when the entry fails or is
  // absent without writing one.
  outline = 0;
  return openOutline_(session, &outline, forBrowsing);
}

ErrorCode OlapDriver::SQLCloseOutline(SQLSession session, DriverHandle& outline, bool forBrowsing) {
  const ErrorCode e = closeOutline_(session, &outline, forBrowsing);
  // The handle is dropped even if closing failed, so the caller can't try again with the same
  // variable; the code is kept first and still reported.
  outline = 0;
  return e;
}

ErrorCode OlapDriver::SQLFetchAllOutlineInfo(SQLSession session, const std::string& dimension,
                                             const std::string& aliasTable, OutlineInfo& outline) {
  return takeOutline(outline, fetchOutline_, session, dimension.c_str(), textOrNull(aliasTable));
}

namespace {

// The selections as a driver takes them, for one call. The entries point to the selections' own texts.
class LentOutlineSelections {
 public:
  // Keeps pointers into the strings of the selections, so these must outlive the object and stay
  // unchanged. The object itself lives for one driver call.
  explicit LentOutlineSelections(std::span<const OutlineSelection> selections) {
    for (const auto& [member, dimension, code] : selections) {
      entries_.push_back({member.c_str(), dimension.c_str(), code});
      // This address must stay good while more entries follow. A deque does not move its elements
      // when it grows at the end, whereas a vector could, and would leave list_ with dangling
      // pointers.
      list_.push_back(&entries_.back());
    }
  }
  uint32_t count() const { return driverCount(list_.size()); }
  // An empty selection goes out as a null list with the count 0, and not as whatever data() gives
  // for an empty vector.
  const OutlineSelectionEntry* const* list() const { return list_.empty() ? nullptr : list_.data(); }

 private:
  std::deque<OutlineSelectionEntry> entries_;
  std::vector<const OutlineSelectionEntry*> list_;
};

}  // namespace

ErrorCode OlapDriver::SQLFetchPartialOutlineInfo(SQLSession session, const std::string& dimension,
                                                 const std::string& aliasTable,
                                                 std::span<const OutlineSelection> known,
                                                 std::span<const OutlineSelection> wanted,
                                                 OutlineInfo& outline) {
  // Building the two lent lists allocates memory, so it happens inside the guarded call too. Both
  // lists stay alive until takeOutline has returned.
  return guarded([&] {
    const LentOutlineSelections lentKnown(known), lentWanted(wanted);
    return takeOutline(outline, fetchPartialOutline_, session, dimension.c_str(), textOrNull(aliasTable),
                       lentKnown.count(), lentKnown.list(), lentWanted.count(), lentWanted.list());
  });
}

// ---- Dimensions

ErrorCode OlapDriver::SQLFetchGenerationNameOfMember(const std::string& table,
                                                     const SQLServerLogOnBlock* logOn,
                                                     const std::string& dimension, Names& names) {
  return takeTabbedNames(names, fetchGenerations_, freeGenerations_, textOrNull(table), logOn,
                         dimension.c_str());
}

ErrorCode OlapDriver::SQLFetchLevelNameOfMember(const std::string& table, const SQLServerLogOnBlock* logOn,
                                                const std::string& dimension, Names& names) {
  return takeTabbedNames(names, fetchLevels_, freeLevels_, textOrNull(table), logOn, dimension.c_str());
}

ErrorCode OlapDriver::SQLFetchMemberListFromGen(const std::string& dimension, const std::string& generation,
                                                Names& names) {
  return takeNameList(names, fetchOfGeneration_, freeOfGeneration_, dimension.c_str(), generation.c_str());
}

ErrorCode OlapDriver::SQLFetchMemberListFromLev(const std::string& dimension, const std::string& level,
                                                Names& names) {
  return takeNameList(names, fetchOfLevel_, freeOfLevel_, dimension.c_str(), level.c_str());
}

ErrorCode OlapDriver::SQLFetchDimUserAttributes(SQLSession session, const std::string& dimension,
                                                Names& names) {
  return takeNameList(names, fetchAttributes_, freeAttributes_, session, dimension.c_str());
}

ErrorCode OlapDriver::SQLIsTimeDimension(SQLSession session, const std::string& dimension, bool& answer) {
  return askDriver(answer, isTime_, session, dimension.c_str());
}

// ---- Members

ErrorCode OlapDriver::SQLFetchMemberInfo(SQLSession session, const std::string& dimension,
                                         const std::string& aliasTable, const std::string& member,
                                         MemberDescription& description) {
  // The info block only borrows: its name points to the caller's string, and later its other texts
  // point to the driver's memory. It must not outlive this call.
  ExtraMemberInfo info{.name = member.c_str()};
  char *alias = nullptr, *formula = nullptr, *attributes = nullptr;
  if (auto e = fetchMember_(session, dimension.c_str(), textOrNull(aliasTable), info.name, &info.generation,
                            &info.level, &info.consolidation, &alias, &formula, &attributes,
                            &info.expenseReporting, &info.shared))
    return e;
  // The three texts arrive in variables of their own, because the free entry needs their addresses
  // again. They are joined to the block only after the fetch has succeeded.
  info.alias = alias;
  info.formula = formula;
  info.attributes = attributes;
  // The description is made while the driver's texts still exist; the free step comes after it.
  return copyAndFree([&] { description = describeMember(info); },
                     [&] { return freeMember_(&alias, &formula, &attributes); });
}

ErrorCode OlapDriver::SQLFetchChildrenOfMember(SQLSession session, DriverHandle outline,
                                               const std::string& member, const std::string& aliasTable,
                                               std::vector<OlapChild>& children) {
  uint32_t count = 0;
  char** names = nullptr;
  // Runs parallel to the names: element i tells whether child i has children. If the driver leaves
  // it null, each child is reported as having none.
  uint32_t* hasChildren = nullptr;
  if (auto e = fetchChildren_(session, member.c_str(), &count, &names, &hasChildren, textOrNull(aliasTable),
                              outline))
    return e;
  auto copy = [&]() -> ErrorCode {
    // Tested before the clear, so a refused answer leaves the caller's children as they were.
    // 65,535 children pass, 65,536 do not.
    if (count > UINT16_MAX) return QMSetError(error::notSupported);
    children.clear();
    for (size_t i = 0; names && i < count; ++i)
      children.push_back({driverText(names[i]), hasChildren && hasChildren[i]});
    return 0;
  };
  // The entry that frees the children counts in 16 bits.
  return copyAndFree(copy, [&] { return freeChildren_(uint16_t(count), &names, &hasChildren); });
}

ErrorCode OlapDriver::SQLFetchChildrenNameOfMember(const std::string& member, Names& names) {
  return takeTabbedNames(names, fetchChildNames_, freeChildNames_, member.c_str());
}

ErrorCode OlapDriver::SQLHasChildrenOfMember(SQLSession session, const std::string& member, bool& answer) {
  return askDriver(answer, hasChildren_, session, member.c_str());
}

ErrorCode OlapDriver::SQLFetchDimensionNameOfMember(SQLSession session, DriverHandle outline,
                                                    const std::string& member, std::string& dimension) {
  // This entry wants the outline after the address of the text, while takeDriverText supplies only
  // that address. The lambda puts the arguments in their places.
  auto fetch = [&](char** name) {
    return fetchDimension_(session, member.c_str(), name, outline);
  };
  return takeDriverText(dimension, fetch, freeDimension_);
}

ErrorCode OlapDriver::SQLFetchAncestorNameOfMember(SQLSession session, const std::string& member,
                                                   uint16_t generation, std::string& ancestor) {
  auto fetch = [&](char** name) {
    return fetchAncestor_(session, member.c_str(), generation, name);
  };
  return takeDriverText(ancestor, fetch, freeAncestor_);
}

ErrorCode OlapDriver::SQLFetchGenLevelOfMember(SQLSession session, const std::string& member,
                                               uint16_t& generation, uint16_t& level) {
  // The entry writes straight into the caller's variables, so after an error their values should
  // not be relied on.
  return fetchDepths_(session, member.c_str(), &generation, &level);
}

ErrorCode OlapDriver::SQLFetchGenerationNumOfMember(const std::string& member, uint16_t& generation) {
  return fetchGeneration_(member.c_str(), &generation);
}

ErrorCode OlapDriver::SQLFetchMemberDesc(SQLSession session, const std::string& member,
                                         std::string& description) {
  auto fetch = [&](char** text) {
    return fetchMemberText_(session, member.c_str(), text);
  };
  return takeDriverText(description, fetch, freeMemberText_);
}

ErrorCode OlapDriver::SQLIsAlias(SQLSession session, const std::string& aliasTable, const std::string& name,
                                 bool& answer) {
  return askDriver(answer, isAlias_, session, textOrNull(aliasTable), name.c_str());
}

// ---- The cube as a whole

ErrorCode OlapDriver::SQLFetchSubVariables(SQLSession session, NamePairs& namesAndValues) {
  uint32_t count = 0;
  char **names = nullptr, **values = nullptr;
  if (auto e = fetchVariables_(session, &count, &names, &values)) return e;
  // Pairs each variable's name with its value by position; a missing array of values gives empty
  // values, not fewer pairs.
  return copyAndFree([&] { namesAndValues = olapNamePairs(names, values, count); },
                     [&] { return freeVariables_(&count, &names, &values); });
}

ErrorCode OlapDriver::SQLFetchDTSMembers(SQLSession session, Names& names) {
  return takeNameList(names, fetchSeries_, freeSeries_, session);
}

ErrorCode OlapDriver::SQLFetchAliasTables(SQLSession session, Names& names) {
  // Alias tables are counted in 16 bits, unlike the other name lists, so the width is named here.
  return takeNameList<uint16_t>(names, fetchAliasTables_, freeAliasTables_, session);
}

}  // namespace vr
