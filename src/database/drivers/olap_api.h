// The entries that an SQL driver for an OLAP server has beside those of sql_api.h. All are optional.
//
// Each free entry gets the addresses of the variables that its fetch entry filled. A fetch that fails leaves
// its counts 0 and its pointers null, and a free entry accepts that. An alias table names the members in
// another way; where it is null, they have their own names.
#pragma once
#include "database/drivers/sql_api.h"

namespace vr {

// A member whose part of the outline is wanted.
struct OutlineSelectionEntry {
  const char* member = nullptr;
  const char* dimension = nullptr;
  uint16_t code = 0;  // See olap_member_api.h.
};

namespace olap_entry {

// ---- Connections and outlines

// The second list may be null. An application may be listed more than once.
using SQLGetAppDb = DriverCode(SQLSession, char*** applications, char*** databases, uint16_t* count,
                               DriverMessage);
using SQLFreeAppDb = DriverCode(char*** applications, char*** databases, uint16_t* count, DriverMessage);
// Fills four buffers of `size` bytes.
using SQLFetchEssbaseConnectInfo = DriverCode(SQLSession, char* server, char* application, char* database,
                                              char* user, uint16_t size, DriverMessage);
// Tells the driver of a table of a report that has just been loaded. This engine does not call it, and our
// drivers ignore it.
using SQLPassDataFileInfo = DriverCode(const DataFileInfo*, uint16_t tableCount, void* context,
                                       DriverMessage);
// The call that closes an outline gets the same flag as the one that opened it. Dialogs that browse members
// set it; what reads outlines and fills grids does not.
using SQLOpenOutline = DriverCode(SQLSession, DriverHandle* outline, DriverFlag forBrowsing, DriverMessage);
using SQLCloseOutline = DriverCode(SQLSession, DriverHandle* outline, DriverFlag forBrowsing, DriverMessage);

// The n-th parent and the n-th child are a pair.
using SQLFetchAllOutlineInfo = DriverCode(SQLSession, const char* dimension, const char* aliasTable,
                                          uint32_t* pairCount, char*** parents, char*** children,
                                          uint16_t* memberCount, ExtraMemberInfo*** members, DriverMessage);
// The engine has what the `known` entries ask for already. An empty list is null.
using SQLFetchPartialOutlineInfo = DriverCode(SQLSession, const char* dimension, const char* aliasTable,
                                              uint32_t knownCount, const OutlineSelectionEntry* const* known,
                                              uint32_t wantedCount,
                                              const OutlineSelectionEntry* const* wanted, uint32_t* pairCount,
                                              char*** parents, char*** children, uint16_t* memberCount,
                                              ExtraMemberInfo*** members, DriverMessage);
using SQLFreeAllParentChildrenInfo = DriverCode(uint32_t* pairCount, char*** parents, char*** children,
                                                DriverMessage);
using SQLFreeAllExtraMemberInfo = DriverCode(uint16_t* memberCount, ExtraMemberInfo*** members,
                                             DriverMessage);

// ---- Dimensions

using FreeText = DriverCode(char** text, DriverMessage);
using FreeTextList = DriverCode(uint32_t* count, char*** texts, DriverMessage);

// The names are one text, separated by tabs. The table and the log-on block may be null.
using SQLFetchGenerationNameOfMember = DriverCode(const char* table, const SQLServerLogOnBlock*,
                                                  const char* dimension, char** names, DriverMessage);
using SQLFreeGenerationNameOfMember = FreeText;
using SQLFetchLevelNameOfMember = SQLFetchGenerationNameOfMember;
using SQLFreeLevelNameOfMember = FreeText;
using SQLFetchMemberListFromGen = DriverCode(const char* dimension, const char* generation, uint32_t* count,
                                             char*** members, DriverMessage);
using SQLFreeMemberListFromGen = FreeTextList;
using SQLFetchMemberListFromLev = DriverCode(const char* dimension, const char* level, uint32_t* count,
                                             char*** members, DriverMessage);
using SQLFreeMemberListFromLev = FreeTextList;
using SQLFetchDimUserAttributes = DriverCode(SQLSession, const char* dimension, uint32_t* count,
                                             char*** names, DriverMessage);
using SQLFreeDimUserAttributes = FreeTextList;
using SQLIsTimeDimension = DriverCode(SQLSession, const char* dimension, DriverFlag* answer, DriverMessage);

// ---- Members

using SQLFetchMemberInfo = DriverCode(SQLSession, const char* dimension, const char* aliasTable,
                                      const char* member, uint16_t* generation, uint16_t* level,
                                      uint16_t* consolidation, char** alias, char** formula,
                                      char** attributes, DriverFlag* expenseReporting, DriverFlag* shared,
                                      DriverMessage);
using SQLFreeMemberInfo = DriverCode(char** alias, char** formula, char** attributes, DriverMessage);
// The second array tells which of the children have children themselves.
using SQLFetchChildrenOfMember = DriverCode(SQLSession, const char* member, uint32_t* count, char*** names,
                                            uint32_t** hasChildren, const char* aliasTable,
                                            DriverHandle outline, DriverMessage);
using SQLFreeChildrenOfMember = DriverCode(uint16_t count, char*** names, uint32_t** hasChildren,
                                           DriverMessage);
// The names are one text, separated by tabs.
using SQLFetchChildrenNameOfMember = DriverCode(const char* member, char** names, DriverMessage);
using SQLFreeChildrenNameOfMember = FreeText;
using SQLHasChildrenOfMember = DriverCode(SQLSession, const char* member, DriverFlag* answer, DriverMessage);
using SQLFetchDimensionNameOfMember = DriverCode(SQLSession, const char* member, char** dimension,
                                                 DriverHandle outline, DriverMessage);
using SQLFreeDimensionNameOfMember = FreeText;
using SQLFetchAncestorNameOfMember = DriverCode(SQLSession, const char* member, uint16_t generation,
                                                char** ancestor, DriverMessage);
using SQLFreeAncestorNameOfMember = FreeText;
using SQLFetchGenLevelOfMember = DriverCode(SQLSession, const char* member, uint16_t* generation,
                                            uint16_t* level, DriverMessage);
using SQLFetchGenerationNumOfMember = DriverCode(const char* member, uint16_t* generation, DriverMessage);
using SQLFetchMemberDesc = DriverCode(SQLSession, const char* member, char** description, DriverMessage);
using SQLFreeMemberDesc = FreeText;
using SQLIsAlias = DriverCode(SQLSession, const char* aliasTable, const char* name, DriverFlag* answer,
                              DriverMessage);

// ---- The cube as a whole

using SQLFetchSubVariables = DriverCode(SQLSession, uint32_t* count, char*** names, char*** values,
                                        DriverMessage);
using SQLFreeSubVariables = DriverCode(uint32_t* count, char*** names, char*** values, DriverMessage);
// Fetches the members of the outline's dynamic time series.
using SQLFetchDTSMembers = DriverCode(SQLSession, uint32_t* count, char*** names, DriverMessage);
using SQLFreeDTSMembers = FreeTextList;
using SQLFetchAliasTables = DriverCode(SQLSession, uint16_t* count, char*** names, DriverMessage);
using SQLFreeAliasTables = DriverCode(uint16_t* count, char*** names, DriverMessage);

}  // namespace olap_entry
}  // namespace vr
