#include "designer/database/options/options_page.h"

#include "framework/base/text.h"
#include "framework/options/options_store.h"

namespace vr {
namespace {

using Options = DatabaseOptionsGroup;

struct OptionCheck {
  uint16_t button;
  bool Options::*option;
  bool inverted = false;
};
constexpr OptionCheck kChecks[] = {
    {17644, &Options::SortFieldNames},
    {17645, &Options::SortTableNames},
    {16453, &Options::IncludeBaseTable},
    {16454, &Options::IncludeView},
    {16455, &Options::IncludeSystemTable},
    {16456, &Options::IncludeSynonym},
    {16457, &Options::IncludeStoredProcedure},
    {16466, &Options::PromptRestrictionDialog},
    {16432, &Options::IndexSpeed},
    {17273, &Options::GroupingOnServer},
    {16433, &Options::Aliases},
    {16434, &Options::DOSString},
    {16435, &Options::DOSMemo},
    {16481, &Options::AutoSmartLinkWhenEnterGL},
    {16482, &Options::CaseSensitiveSQLData, true},
    {17264, &Options::cartesianProduct},
    {17265, &Options::DoAsyncQuery},
    {17266, &Options::BrowseDistinct},
};
constexpr ChoiceOf<int16_t> kListBy[] = {{17121, 0}, {17122, 1}, {17123, 2}};
constexpr size_t kMostPatternBytes = 128;  // Drivers have no room for more.

}  // namespace

void VDatabaseOptionsPage::LoadOptions() {
  options_ = GetDatabaseOptions();
}

void VDatabaseOptionsPage::SaveOptions() {
  Options& now = GetDatabaseOptions();
  now.sortFieldNamesChanged = options_.SortFieldNames != now.SortFieldNames;
  now.sortTableNamesChanged = options_.SortTableNames != now.SortTableNames;
  for (const OptionCheck& check : kChecks) now.*check.option = options_.*check.option;
  now.DisplayDBFieldBy = options_.DisplayDBFieldBy;
  now.TableNameLike = cutText(options_.TableNameLike, kMostPatternBytes);
  now.OwnerNameLike = cutText(options_.OwnerNameLike, kMostPatternBytes);
}

void VDatabaseOptionsPage::DoDataExchange(CDataExchange& x) {
  for (const OptionCheck& check : kChecks) {
    bool isChecked = options_.*check.option != check.inverted;
    DDX_Check(x, check.button, isChecked);
    options_.*check.option = isChecked != check.inverted;
  }
  DDX_Radio(x, options_.DisplayDBFieldBy, kListBy);
  DDX_Text(x, kTablesLike, options_.TableNameLike, kMostPatternBytes);
  DDX_Text(x, kOwnersLike, options_.OwnerNameLike, kMostPatternBytes);
  // What was listed before may be out of date.
  if (x.save) ++GetDatabaseOptions().changeCount;
}

void VDatabaseOptionsPage::UpdateControls() {
  enable(kGroupOnServer, isChecked(kUseIndexes));
}

intptr_t VDatabaseOptionsPage::OnMessage(const Msg& m) {
  if (m.key() == command(kUseIndexes)) setChecked(kGroupOnServer, false);
  return QMPropertyPage::OnMessage(m);
}

}  // namespace vr
