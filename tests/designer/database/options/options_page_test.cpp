#include "designer/database/options/options_page.h"

#include "framework/options/options_store.h"
#include "platform/window/script_steps.h"
#include "support/dialog_look.h"

using namespace vr;

namespace {

constexpr uint16_t kSheet = 17136, kPage = 16387, kUseIndexes = 16432, kGroupOnServer = 17273,
                   kSortFields = 17644, kIgnoreCase = 16482, kTablesLike = 16464, kBoth = 17123;

bool edit(DialogScript onThePage, uint16_t button) {
  DialogScript(kSheet).step("page", onPage(std::move(onThePage))).press(button).queue();
  QMPropertySheet sheet(kSheet);
  VDatabaseOptionsPage page;
  page.LoadOptions();
  sheet.AddPage(page);
  const bool confirmed = sheet.DoModal() == IDOK;
  if (confirmed) page.SaveOptions();
  CHECK(DialogScript::failures() == "");
  return confirmed;
}

}  // namespace

TEST_CASE("The user changes what the explorer lists and how databases are read") {
  DatabaseOptionsGroup& options = GetDatabaseOptions();
  options.GroupingOnServer = true;
  const DatabaseOptionsGroup before = options;
  CHECK(!edit(DialogScript(kPage).check(kSortFields), IDCANCEL));
  CHECK(options.SortFieldNames == before.SortFieldNames);

  // The last letter of the pattern does not fit whole.
  CHECK(edit(DialogScript(kPage)
                 .step("look", looksRight())
                 .check(kUseIndexes, false)
                 .check(kUseIndexes)
                 .check(kSortFields)
                 .check(kIgnoreCase, false)
                 .press(kBoth)
                 .setText(kTablesLike, std::string(127, '%') + "é"),
             IDOK));
  CHECK(options.IndexSpeed);
  CHECK(!options.GroupingOnServer);
  CHECK(options.SortFieldNames);
  CHECK(options.sortFieldNamesChanged);
  CHECK(!options.sortTableNamesChanged);
  CHECK(options.CaseSensitiveSQLData);
  CHECK(options.DisplayDBFieldBy == 2);
  CHECK(options.TableNameLike == std::string(127, '%'));
  CHECK(options.changeCount > before.changeCount);
}
