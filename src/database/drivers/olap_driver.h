// The class of every server driver: an SQL driver that may also know outlines and members. olap_api.h says
// what the entries do. An operation whose entry the driver lacks answers error::notImplemented. An empty
// alias table is none.
#pragma once
#include "database/drivers/olap_api.h"
#include "database/drivers/sql_driver.h"

namespace vr {

// One child as SQLFetchChildrenOfMember delivers it, put together from two parallel arrays of the
// driver.
struct OlapChild {
  std::string name;
  bool hasChildren = false;
  bool operator==(const OlapChild&) const = default;
};

// The members mean what those of OutlineSelectionEntry do.
struct OutlineSelection {
  // These strings are lent to the driver by pointer during a partial fetch, so they must not
  // change until it returns.
  std::string member, dimension;
  uint16_t code = 0;
};

// The result of a full or partial outline fetch. A successful copy replaces both lists, and null
// member entries from the driver are left out.
struct OutlineInfo {
  // The parent comes first and the child second. The driver's array of parents decides whether
  // there are pairs at all.
  std::vector<std::pair<std::string, std::string>> parentsAndChildren;
  std::vector<MemberDescription> members;
};

// Holds copies of the four texts, so it stays valid after the session has ended.
struct OlapConnection {
  std::string server, application, database, user;
};

// Each public operation calls one fetch or question entry bound below and, where the driver hands
// out memory, the free entry that belongs to it. Results are copied into the caller's variables,
// so no pointer of the driver reaches the caller.
class OlapDriver : public PhysSQLDriver {
 public:
  using Names = std::vector<std::string>;
  using NamePairs = std::vector<std::pair<std::string, std::string>>;
  using PhysSQLDriver::PhysSQLDriver;

  // ---- Connections and outlines

  ErrorCode SQLGetAppDb(SQLSession, NamePairs& applicationsAndDatabases);
  // The connection is assigned as a whole and only on success.
  ErrorCode SQLFetchEssbaseConnectInfo(SQLSession, OlapConnection&);
  ErrorCode SQLPassDataFileInfo(const TableDescription&, uint16_t tableCount, void* context);
  // The outline is 0 on return unless the entry has written a handle.
  ErrorCode SQLOpenOutline(SQLSession, DriverHandle& outline, bool forBrowsing);
  ErrorCode SQLCloseOutline(SQLSession, DriverHandle& outline, bool forBrowsing);  // The handle becomes 0.
  ErrorCode SQLFetchAllOutlineInfo(SQLSession, const std::string& dimension, const std::string& aliasTable,
                                   OutlineInfo&);
  // Either span may be empty and is then passed as no list. The strings in both are only lent for
  // the duration of the call.
  ErrorCode SQLFetchPartialOutlineInfo(SQLSession, const std::string& dimension,
                                       const std::string& aliasTable, std::span<const OutlineSelection> known,
                                       std::span<const OutlineSelection> wanted, OutlineInfo&);

  // ---- Dimensions. The table may be empty, and the log-on block null.

  ErrorCode SQLFetchGenerationNameOfMember(const std::string& table, const SQLServerLogOnBlock*,
                                           const std::string& dimension, Names&);
  // Like the generation names, these arrive as one text with tabs between them, so a name that
  // holds a tab would be split in two.
  ErrorCode SQLFetchLevelNameOfMember(const std::string& table, const SQLServerLogOnBlock*,
                                      const std::string& dimension, Names&);
  // This and the next three operations take their arguments as they are: an empty string goes to
  // the driver as an empty text, not as null.
  ErrorCode SQLFetchMemberListFromGen(const std::string& dimension, const std::string& generation, Names&);
  ErrorCode SQLFetchMemberListFromLev(const std::string& dimension, const std::string& level, Names&);
  ErrorCode SQLFetchDimUserAttributes(SQLSession, const std::string& dimension, Names&);
  ErrorCode SQLIsTimeDimension(SQLSession, const std::string& dimension, bool& answer);

  // ---- Members

  ErrorCode SQLFetchMemberInfo(SQLSession, const std::string& dimension, const std::string& aliasTable,
                               const std::string& member, MemberDescription&);
  // More than 65,535 children are error::notSupported.
  ErrorCode SQLFetchChildrenOfMember(SQLSession, DriverHandle outline, const std::string& member,
                                     const std::string& aliasTable, std::vector<OlapChild>&);
  // Takes the names from one tabbed text, with no session and no word on whether a child has
  // children. The limit on the number of children does not apply here.
  ErrorCode SQLFetchChildrenNameOfMember(const std::string& member, Names&);
  ErrorCode SQLHasChildrenOfMember(SQLSession, const std::string& member, bool& answer);
  // Needs an outline handle as well as the session, unlike the ancestor's name below.
  ErrorCode SQLFetchDimensionNameOfMember(SQLSession, DriverHandle outline, const std::string& member,
                                          std::string& dimension);
  ErrorCode SQLFetchAncestorNameOfMember(SQLSession, const std::string& member, uint16_t generation,
                                         std::string& ancestor);
  // Both numbers come from a single call of the entry.
  ErrorCode SQLFetchGenLevelOfMember(SQLSession, const std::string& member, uint16_t& generation,
                                     uint16_t& level);
  ErrorCode SQLFetchGenerationNumOfMember(const std::string& member, uint16_t& generation);
  ErrorCode SQLFetchMemberDesc(SQLSession, const std::string& member, std::string& description);
  ErrorCode SQLIsAlias(SQLSession, const std::string& aliasTable, const std::string& name, bool& answer);

  // ---- The cube as a whole

  ErrorCode SQLFetchSubVariables(SQLSession, NamePairs& namesAndValues);
  // The list replaces the old names only after a successful fetch; an error of the fetch leaves
  // them alone.
  ErrorCode SQLFetchDTSMembers(SQLSession, Names&);
  ErrorCode SQLFetchAliasTables(SQLSession, Names&);

 protected:
  // Adds the OLAP settings to the open options of the log-on block, after the base class has
  // applied its own.
  void ApplyDatabaseOptions(SQLServerLogOnBlock&) const override;

 private:
  // Calls an outline entry with the arguments and its five results, and takes these over.
  template <class Entry, class... A>
  ErrorCode takeOutline(OutlineInfo&, const Entry&, A... arguments);

  // For entries that do the work of an operation: a library without one is still accepted, and the
  // call answers an error that the operation passes on.
  static EntryRule optional() { return {.need = Optional, .absent = error::notImplemented}; }
  // For entries that only give memory back. Were the answer an error here as well, a good fetch
  // would be reported as failed merely because the library exports no free entry.
  static EntryRule freeing() {
    return {.need = Optional, .absent = 0};
  }  // What was fetched is good without it.

  // From here on each binding ties an exported name to the member that calls it. An entry that
  // hands out memory is optional(), and its partner that takes the memory back is freeing();
  // swapping the two rules would hide a missing operation or spoil a good result.
  VR_BIND(olap_entry, SQLFetchChildrenNameOfMember, fetchChildNames_, optional());
  VR_BIND(olap_entry, SQLFetchGenerationNameOfMember, fetchGenerations_, optional());
  VR_BIND(olap_entry, SQLFetchLevelNameOfMember, fetchLevels_, optional());
  VR_BIND(olap_entry, SQLFreeChildrenNameOfMember, freeChildNames_, freeing());
  VR_BIND(olap_entry, SQLFreeGenerationNameOfMember, freeGenerations_, freeing());
  VR_BIND(olap_entry, SQLFreeLevelNameOfMember, freeLevels_, freeing());
  VR_BIND(olap_entry, SQLFetchMemberListFromGen, fetchOfGeneration_, optional());
  VR_BIND(olap_entry, SQLFetchMemberListFromLev, fetchOfLevel_, optional());
  VR_BIND(olap_entry, SQLFreeMemberListFromGen, freeOfGeneration_, freeing());
  VR_BIND(olap_entry, SQLFreeMemberListFromLev, freeOfLevel_, freeing());
  VR_BIND(olap_entry, SQLHasChildrenOfMember, hasChildren_, optional());
  // Has no free partner, as it fills two numbers that belong to the caller.
  VR_BIND(olap_entry, SQLFetchGenLevelOfMember, fetchDepths_, optional());
  VR_BIND(olap_entry, SQLFetchMemberDesc, fetchMemberText_, optional());
  VR_BIND(olap_entry, SQLFreeMemberDesc, freeMemberText_, freeing());
  // Writes into buffers of the caller, so there is nothing to free here either.
  VR_BIND(olap_entry, SQLFetchEssbaseConnectInfo, fetchCubeConnection_, optional());
  VR_BIND(olap_entry, SQLFetchChildrenOfMember, fetchChildren_, optional());
  // Takes its count by value and in 16 bits, while the fetch reports 32; this is where the limit
  // on children comes from.
  VR_BIND(olap_entry, SQLFreeChildrenOfMember, freeChildren_, freeing());
  VR_BIND(olap_entry, SQLFetchGenerationNumOfMember, fetchGeneration_, optional());
  VR_BIND(olap_entry, SQLFetchDimensionNameOfMember, fetchDimension_, optional());
  VR_BIND(olap_entry, SQLFreeDimensionNameOfMember, freeDimension_, freeing());
  VR_BIND(olap_entry, SQLFetchAncestorNameOfMember, fetchAncestor_, optional());
  VR_BIND(olap_entry, SQLFreeAncestorNameOfMember, freeAncestor_, freeing());
  VR_BIND(olap_entry, SQLPassDataFileInfo, passTable_, optional());
  VR_BIND(olap_entry, SQLIsAlias, isAlias_, optional());
  VR_BIND(olap_entry, SQLOpenOutline, openOutline_, optional());
  // Bound as optional() and not as freeing(): closing is an operation the caller asks for, so its
  // absence is reported.
  VR_BIND(olap_entry, SQLCloseOutline, closeOutline_, optional());
  VR_BIND(olap_entry, SQLGetAppDb, fetchApplications_, optional());
  VR_BIND(olap_entry, SQLFreeAppDb, freeApplications_, freeing());
  VR_BIND(olap_entry, SQLFetchMemberInfo, fetchMember_, optional());
  VR_BIND(olap_entry, SQLFreeMemberInfo, freeMember_, freeing());
  VR_BIND(olap_entry, SQLFetchAllOutlineInfo, fetchOutline_, optional());
  VR_BIND(olap_entry, SQLFetchPartialOutlineInfo, fetchPartialOutline_, optional());
  // This entry and the next serve both outline fetches above, and each successful fetch needs the
  // two of them.
  VR_BIND(olap_entry, SQLFreeAllParentChildrenInfo, freePairs_, freeing());
  VR_BIND(olap_entry, SQLFreeAllExtraMemberInfo, freeMembers_, freeing());
  VR_BIND(olap_entry, SQLFetchSubVariables, fetchVariables_, optional());
  VR_BIND(olap_entry, SQLFreeSubVariables, freeVariables_, freeing());
  VR_BIND(olap_entry, SQLFetchDimUserAttributes, fetchAttributes_, optional());
  VR_BIND(olap_entry, SQLFreeDimUserAttributes, freeAttributes_, freeing());
  VR_BIND(olap_entry, SQLIsTimeDimension, isTime_, optional());
  VR_BIND(olap_entry, SQLFetchDTSMembers, fetchSeries_, optional());
  VR_BIND(olap_entry, SQLFreeDTSMembers, freeSeries_, freeing());
  // Counts in 16 bits, which the caller of takeNameList must state.
  VR_BIND(olap_entry, SQLFetchAliasTables, fetchAliasTables_, optional());
  VR_BIND(olap_entry, SQLFreeAliasTables, freeAliasTables_, freeing());
};

}  // namespace vr
