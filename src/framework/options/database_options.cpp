/*
 * Reads, writes and merges the database settings through one table that ties each stored field to
 * a registry section and name. Load, Save and Merge hand the same table to the general option
 * functions, so a new row takes part in all three, and a field without a row in none. Two rules do
 * not fit into rows and are kept by the methods: GroupingOnServer is cleared where IndexSpeed is
 * off, and an index outside its list of words is replaced before it is stored.
 */
#include "framework/options/database_options.h"

namespace vr {
namespace {

using Group = DatabaseOptionsGroup;
constexpr char kGeneral[] = "DatabaseOptions", kServer[] = "DatabaseServer", kFetch[] = "FetchOptions";
// The field holds the index and the registry the word, so the order here gives the numbers their
// meaning: 2 is NameAndDescription.
constexpr const char* kFieldLabels[] = {"Name", "Description", "NameAndDescription"};
// LinkMethod is 1 by default, which is LinkByKey only as long as the order stays.
constexpr const char* kLinkMethods[] = {"LinkByName", "LinkByKey"};
constexpr uint16_t kLongestPattern = 128;  // drivers have no room for more

// BrowseTimeout is held in milliseconds but stored in seconds: its scale turns a stored 5 into
// 5000.
constexpr OptionRow kRows[] = {
    option<&Group::Aliases>(kGeneral, "Aliases"),
    option<&Group::AutoSmartLinkWhenEnterGL>(kGeneral, "AutoSmartLinkWhenEnterGL"),
    option<&Group::CaseSensitiveSQLData>(kGeneral, "CaseSensitiveSQLData"),
    option<&Group::ConvertNullToDefault>(kGeneral, "ConvertNullToDefault"),
    option<&Group::DatabaseSelector>(kGeneral, "DatabaseSelector"),
    option<&Group::DataDirectory>(kGeneral, "DataDirectory"),
    option<&Group::DOSMemo>(kGeneral, "DOSMemo"),
    option<&Group::DOSString>(kGeneral, "DOSString"),
    option<&Group::IndexSelector>(kGeneral, "IndexSelector"),
    option<&Group::IndexSpeed>(kGeneral, "IndexSpeed"),
    option<&Group::GroupingOnServer>(kGeneral, "GroupingOnServer"),
    option<&Group::SkipServerTypeDialog>(kGeneral, "SkipServerTypeDialog"),
    optionWord<&Group::DisplayDBFieldBy>(kGeneral, "DisplayDBFieldBy", kFieldLabels),
    option<&Group::SortFieldNames>(kGeneral, "SortFieldNames"),
    option<&Group::SortTableNames>(kGeneral, "SortTableNames"),
    option<&Group::DatabaseDLLPath>(kGeneral, "DatabaseDLLPath"),
    option<&Group::CommandDLLPath>(kGeneral, "CommandDLLPath"),

    option<&Group::ServerType>(kServer, "ServerType"),
    option<&Group::ServerName>(kServer, "ServerName"),
    option<&Group::DatabaseName>(kServer, "DatabaseName"),
    option<&Group::UserID>(kServer, "UserID"),
    option<&Group::DataFile>(kServer, "DataFile"),
    option<&Group::ConvertDateTimeOption>(kServer, "ConvertDateTimeOption"),
    option<&Group::CountNRecordsBeforeReading>(kServer, "CountNRecordsBeforeReading"),
    option<&Group::NRecordsThreshold>(kServer, "NRecordsThreshold"),
    option<&Group::MaxNBrowseValues>(kServer, "MaxNBrowseValues"),
    option<&Group::BrowseTimeout>(kServer, "BrowseTimeout", {.scale = 1000}),

    option<&Group::IncludeBaseTable>(kFetch, "IncludeBaseTable"),
    option<&Group::IncludeView>(kFetch, "IncludeView"),
    option<&Group::IncludeSystemTable>(kFetch, "IncludeSystemTable"),
    option<&Group::IncludeSynonym>(kFetch, "IncludeSynonym"),
    option<&Group::IncludeStoredProcedure>(kFetch, "IncludeStoredProcedure"),
    option<&Group::IncludeAlias>(kFetch, "IncludeAlias"),
    option<&Group::TableNameLike>(kFetch, "TableNameLike", {.length = kLongestPattern}),
    option<&Group::OwnerNameLike>(kFetch, "OwnerNameLike", {.length = kLongestPattern}),
    option<&Group::PromptRestrictionDialog>(kFetch, "PromptRestrictionDialog"),
    option<&Group::CountNTablesToReturn>(kFetch, "CountNTablesToReturn"),
    option<&Group::NTablesThreshold>(kFetch, "NTablesThreshold"),
    option<&Group::NTablesMax>(kFetch, "NTablesMax"),

    option<&Group::StringWidth>(kServer, "StringWidth"),
    option<&Group::OlapDeciamlsReturn>(kServer, "OlapDeciamlsReturn"),
    option<&Group::IndentGenOffset>(kServer, "IndentGenOffset"),
    option<&Group::UsingAliasTable>(kServer, "UsingAliasTable"),
    option<&Group::SuppressMissing>(kServer, "SuppressMissing"),
    option<&Group::SuppressZero>(kServer, "SuppressZero"),
    option<&Group::StoreOutline>(kServer, "StoreOutline"),
    option<&Group::UseRegularAPI>("Essbase", "UseRegularAPI"),

    option<&Group::DoAsyncQuery>(kGeneral, "DoAsyncQuery"),
    option<&Group::BrowseDistinct>(kGeneral, "BrowseDistinct"),
    option<&Group::ShowAllHeadersOnDrillDown>(kGeneral, "ShowAllHeadersOnDrillDown"),
    option<&Group::AlwaysSortLocally>(kGeneral, "AlwaysSortLocally"),
    // "LinkMethod" holds what earlier versions stored for everybody, whether they had chosen or not.
    optionWord<&Group::LinkMethod>(kGeneral, "ChosenLinkMethod", kLinkMethods),
};

// The cast makes a negative index huge, so one comparison covers both ends: with three labels 2
// stays 2, while 3 and -1 become 0.
int16_t listedOrFirst(int16_t index, OptionWords words) {
  return size_t(index) < words.size() ? index : int16_t(0);
}

}  // namespace

void DatabaseOptionsGroup::Load() {
  // Where nothing is stored, or an unknown word, a field stays as it is: these begin anew.
  DisplayDBFieldBy = 0;
  // A fresh group supplies the initialiser, because this default is not the first word of its
  // list.
  LinkMethod = Group().LinkMethod;
  // Otherwise a second Load would keep the patterns of the first one where the registry has none.
  TableNameLike = OwnerNameLike = "";
  loadOptions(kRows, this);
  // This has to follow the rows, as both flags may come from the registry: a stored Yes for
  // GroupingOnServer is dropped if IndexSpeed is No.
  if (!IndexSpeed) GroupingOnServer = false;
}

// Not const, since GroupingOnServer is corrected in the group itself and not only in what is
// stored.
void DatabaseOptionsGroup::Save() {
  if (!IndexSpeed) GroupingOnServer = false;
  // The words are corrected in a copy, so the group keeps its own index even where the first word
  // is stored for it.
  Group stored = *this;
  stored.DisplayDBFieldBy = listedOrFirst(DisplayDBFieldBy, kFieldLabels);
  stored.LinkMethod = listedOrFirst(LinkMethod, kLinkMethods);
  saveOptions(kRows, &stored);
}

// This group is the shared one. If MaxNBrowseValues was 500 before and is 200 in the changed
// group, 200 comes in; if it is 500 in both, a shared 300 stays.
void DatabaseOptionsGroup::Merge(const Group& changed, const Group& before) {
  mergeOptions(kRows, this, &changed, &before);
}

}  // namespace vr
