#include "designer/database/options/options_page.h"

#include "framework/base/text.h"
#include "framework/options/options_store.h"

namespace vr {

namespace database_page {
using namespace format_rows;
using V = DatabaseOptionsGroup;

constexpr uint16_t kTemplate = 16387, kUseIndexes = 16432, kGroupOnServer = 17273;
constexpr uint16_t kMostPatternBytes = 128;  // Drivers have no room for more.

template <auto Pattern>
constexpr auto pattern(uint16_t id) {
  return text<Pattern>(id, kMostPatternBytes)
      .through([](const V& v) -> RowValue { return v.*Pattern; },
               [](V& v, const RowValue& typed) {
                 v.*Pattern = cutText(std::get<std::string>(typed), kMostPatternBytes);
               });
}

constexpr FormatRow<V> kRows[] = {
    radio<&V::DisplayDBFieldBy>({17121, 17122, 17123}),
    check<&V::SortFieldNames>(17644),
    check<&V::SortTableNames>(17645),
    check<&V::IncludeBaseTable>(16453),
    check<&V::IncludeView>(16454),
    check<&V::IncludeSystemTable>(16455),
    check<&V::IncludeSynonym>(16456),
    check<&V::IncludeStoredProcedure>(16457),
    pattern<&V::TableNameLike>(16464),
    pattern<&V::OwnerNameLike>(16465),
    check<&V::PromptRestrictionDialog>(16466),
    check<&V::IndexSpeed>(kUseIndexes),
    check<&V::GroupingOnServer>(kGroupOnServer),
    check<&V::Aliases>(16433),
    check<&V::DOSString>(16434),
    check<&V::DOSMemo>(16435),
    check<&V::AutoSmartLinkWhenEnterGL>(16481),
    invertedCheck<&V::CaseSensitiveSQLData>(16482),
    check<&V::cartesianProduct>(17264),
    check<&V::DoAsyncQuery>(17265),
    check<&V::BrowseDistinct>(17266),
};
}  // namespace database_page

VDatabaseOptionsPage::VDatabaseOptionsPage()
    : OptionsPage(database_page::kTemplate), options_(AddOptions(GetDatabaseOptions, database_page::kRows)) {}

void VDatabaseOptionsPage::SaveOptions() {
  DatabaseOptionsGroup& now = GetDatabaseOptions();
  now.sortFieldNamesChanged = options_.SortFieldNames != now.SortFieldNames;
  now.sortTableNamesChanged = options_.SortTableNames != now.SortTableNames;
  OptionsPage::SaveOptions();
}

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
  if (control == database_page::kUseIndexes) options_.GroupingOnServer = false;
}

}  // namespace vr
