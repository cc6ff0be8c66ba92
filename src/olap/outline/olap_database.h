// What a database definition does with the cubes that a report reads into its details. A field is a dimension
// or a generation of a cube's table; any other handle answers error::notSupported. Letter case never counts
// in the names of members.
#pragma once
#include "olap/outline/outline_reader.h"

namespace vr::OLAPDatabase {

using Members = std::vector<OlapMember>;  // The levels of the members mean nothing here.

// ---- The selection of a field. It lies in the table's description, and so it reaches the driver.

// Selects these members besides those that are selected. A member can be selected with several codes. What
// the outline tells of them becomes known. Fails as OLAPOutlineReader::OpenOutline does.
ErrorCode AddMembers(DBOpenedDatabase&, DBFieldHandle, const Members&);
// Selects these members instead of all others, without an outline. Also: CollectNamedMembers.
ErrorCode SetMembersFromList(DBOpenedDatabase&, DBFieldHandle, const Members&);
ErrorCode ListSelectedMembers(DBOpenedDatabase&, DBFieldHandle, Members&);  // Only single members.
ErrorCode ListNamedMembers(DBOpenedDatabase&, DBFieldHandle, Members&);  // Generations, levels and the like.
// These two drop what the two above list. Nothing here calls them: SetMembersFromList does both.
ErrorCode ClearSelection(DBOpenedDatabase&, DBFieldHandle);
ErrorCode ClearNamedMembers(DBOpenedDatabase&, DBFieldHandle);
void DeselectAll(DBOpenedDatabase&);  // of all fields

// How many members with the highest and with the lowest values are wanted; 0 and 0 for all. The third has no
// meaning to our driver.
struct TopN {
  uint16_t top = 0, bottom = 0, third = 0;
  bool operator==(const TopN&) const = default;
};
ErrorCode SetOptions(DBOpenedDatabase&, DBFieldHandle, TopN);  // What is 0 stays as it was.
ErrorCode GetOptions(DBOpenedDatabase&, DBFieldHandle, TopN&);
ErrorCode ResetOptions(DBOpenedDatabase&, DBFieldHandle);

// The alias table in whose words the field shows its members; empty for their own names.
ErrorCode SetAliasTable(DBOpenedDatabase&, DBFieldHandle, std::string);
ErrorCode GetAliasTable(DBOpenedDatabase&, DBFieldHandle, std::string&);
// The same for all fields of a table. They answer false when there are other tables only. Where the fields
// have different ones the text is empty; the answer is false when some have one and a later field has none.
bool SetAliasTableOfTable(DBOpenedDatabase&, std::string_view table, const std::string&);
bool GetAliasTableOfTable(const DBOpenedDatabase&, std::string_view table, std::string&);

// ---- Members, as far as they are known. Only LearnDimension and AncestorOf have callers here.

// Learns all of them, where the report uses an outline.
ErrorCode LearnDimension(DBOpenedDatabase&, DBFieldHandle);
ErrorCode GetFieldName(DBOpenedDatabase&, DBFieldHandle, std::string&);
ErrorCode GetChildren(DBOpenedDatabase&, DBFieldHandle, std::string_view member, bool useAliases,
                      std::vector<OlapChild>&);
ErrorCode HasAlias(DBOpenedDatabase&, DBFieldHandle, std::string_view alias, bool& has);
// "Q1(first quarter), Date, Generation 3, Level 1, (+)"; empty for an unknown member.
ErrorCode DescribeMember(DBOpenedDatabase&, DBFieldHandle, std::string_view member, std::string&);
ErrorCode GetMemberGeneration(DBOpenedDatabase&, DBFieldHandle, std::string_view member, uint16_t&);
ErrorCode GetMemberAlias(DBOpenedDatabase&, DBFieldHandle, std::string_view member, std::string&);
// Nothing when no member above it lies in that generation.
ErrorCode FindAncestor(DBOpenedDatabase&, DBFieldHandle, std::string_view member, uint16_t generation,
                       bool useAliases, std::optional<std::string>&);
// The ancestor of a member, by the dimension itself.
std::optional<std::string> AncestorOf(DBOpenedDatabase&, const DBFieldRecord& dimension,
                                      std::string_view member, uint16_t generation, bool useAliases);

// ---- The whole database

inline bool HasOutline(const DBOpenedDatabase& database) {
  return database.options.olapStoreOutline;
}
// Nothing here calls the next three.
inline uint16_t GetGenerationCount(const DBOpenedDatabase& database) {
  return uint16_t(database.options.olapGenerationCount);
}
size_t GetDimensionCount(const DBOpenedDatabase&);
// Sets bits of the report's option dataSourceWord. Any of them means DBDatabaseDefinition::UsesScriptMethod.
void AddOptionFlags(DBOpenedDatabase&, uint8_t high, uint8_t low);
// Learns again what is selected, after the server's outline may have changed.
ErrorCode ReadMembers(DBOpenedDatabase&);
// Forgets all members but the selected ones.
void DropMemberCaches(DBOpenedDatabase&);

}  // namespace vr::OLAPDatabase
