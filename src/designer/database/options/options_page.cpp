/*
 * Ties the controls of a page to the database options by a table of rows. The page edits options_,
 * while GetDatabaseOptions holds what is in force until OptionsPage::SaveOptions. The two are
 * compared just before that call to note which sort orders have changed.
 */
#include "designer/database/options/options_page.h"

#include "dialogs/database-options.h"
#include "framework/base/text.h"
#include "framework/options/options_store.h"

namespace vr {

namespace database_page {
using namespace format_rows;
using V = DatabaseOptionsGroup;

using enum databaseOptionsPage::Id;
constexpr uint16_t kMostPatternBytes = 128;  // Drivers have no room for more.

// The typed text is cut when it is written to the options, so one that is too long is shortened
// and not refused.
template <auto Pattern>
constexpr auto pattern(uint16_t id) {
  return text<Pattern>(id, kMostPatternBytes)
      .through([](const V& v) -> RowValue { return v.*Pattern; },
               [](V& v, const RowValue& typed) {
                 v.*Pattern = cutText(std::get<std::string>(typed), kMostPatternBytes);
               });
}

// Each row joins one member to its control. The inverted one stores the opposite: a tick at
// kIgnoreCase makes CaseSensitiveSQLData false.
constexpr FormatRow<V> kRows[] = {
    radio<&V::DisplayDBFieldBy>({kByName, kByDescription, kBoth}),
    check<&V::SortFieldNames>(kSortFieldNames),
    check<&V::SortTableNames>(kSortTableNames),
    check<&V::IncludeBaseTable>(kIncludeBaseTable),
    check<&V::IncludeView>(kIncludeView),
    check<&V::IncludeSystemTable>(kIncludeSystemTable),
    check<&V::IncludeSynonym>(kIncludeSynonym),
    check<&V::IncludeStoredProcedure>(kIncludeStoredProcedure),
    pattern<&V::TableNameLike>(kTableNameLike),
    pattern<&V::OwnerNameLike>(kOwnerNameLike),
    check<&V::PromptRestrictionDialog>(kPromptRestrictionDialog),
    check<&V::IndexSpeed>(kUseIndexes),
    check<&V::GroupingOnServer>(kGroupOnServer),
    check<&V::Aliases>(kAliases),
    check<&V::DOSString>(kDosStrings),
    check<&V::DOSMemo>(kDosMemos),
    check<&V::AutoSmartLinkWhenEnterGL>(kAutoSmartLink),
    invertedCheck<&V::CaseSensitiveSQLData>(kIgnoreCase),
    check<&V::cartesianProduct>(kCartesianProduct),
    check<&V::DoAsyncQuery>(kDoAsyncQuery),
    check<&V::BrowseDistinct>(kBrowseDistinct),
};
}  // namespace database_page

VDatabaseOptionsPage::VDatabaseOptionsPage()
    : OptionsPage(database_page::kTemplate), options_(AddOptions(GetDatabaseOptions, database_page::kRows)) {}

void VDatabaseOptionsPage::SaveOptions() {
  DatabaseOptionsGroup& now = GetDatabaseOptions();
  // Must come before the base class saves, since afterwards both sides are equal and no change
  // would be seen.
  now.sortFieldNamesChanged = options_.SortFieldNames != now.SortFieldNames;
  now.sortTableNamesChanged = options_.SortTableNames != now.SortTableNames;
  OptionsPage::SaveOptions();
}

// The count rises with every saving exchange, even if no option has another value.
void VDatabaseOptionsPage::DoDataExchange(CDataExchange& x) {
  OptionsPage::DoDataExchange(x);
  // What was listed before may be out of date.
  if (x.save) ++GetDatabaseOptions().changeCount;
}

void VDatabaseOptionsPage::UpdateControls() {
  OptionsPage::UpdateControls();
  enable(database_page::kGroupOnServer, isChecked(database_page::kUseIndexes));
}

void VDatabaseOptionsPage::OnRowChanged(uint16_t control) {
  // Any change of the index box clears grouping, so ticking it off and on again leaves grouping
  // off.
  if (control == database_page::kUseIndexes) options_.GroupingOnServer = false;
}

}  // namespace vr
