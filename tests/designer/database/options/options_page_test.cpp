/*
 * Edits the database options through a scripted sheet, first cancelled and then confirmed. The
 * options are one shared object held by reference, so the test compares them with a copy taken
 * before the edits.
 */
#include "designer/database/options/options_page.h"

#include "designer/database/options/edited_page.h"
#include "dialogs/database-options.h"

using namespace vr;

TEST_CASE("The user changes what the explorer lists and how databases are read") {
  using enum databaseOptionsPage::Id;
  DatabaseOptionsGroup& options = GetDatabaseOptions();
  // Set by hand so that its going off can be seen: no step below names it, yet the confirmed edit
  // leaves it false.
  options.GroupingOnServer = true;
  const DatabaseOptionsGroup before = options;
  CHECK(!editPage<VDatabaseOptionsPage>(DialogScript(kTemplate).check(kSortFieldNames), IDCANCEL));
  CHECK(options.SortFieldNames == before.SortFieldNames);

  // The last letter of the pattern does not fit whole.
  CHECK(editPage<VDatabaseOptionsPage>(DialogScript(kTemplate)
                                           .step("look", looksRight())
                                           .check(kUseIndexes, false)
                                           .check(kUseIndexes)
                                           .check(kSortFieldNames)
                                           .check(kIgnoreCase, false)
                                           .press(kBoth)
                                           .setText(kTableNameLike, std::string(127, '%') + "é"),
                                       IDOK));
  CHECK(options.IndexSpeed);
  CHECK(!options.GroupingOnServer);
  CHECK(options.SortFieldNames);
  CHECK(options.sortFieldNamesChanged);
  CHECK(!options.sortTableNamesChanged);
  CHECK(options.CaseSensitiveSQLData);
  CHECK(options.DisplayDBFieldBy == 2);
  // In UTF-8 the é takes two bytes, so 129 were typed. The result stops at 127, not at 128 with
  // half a letter.
  CHECK(options.TableNameLike == std::string(127, '%'));
  CHECK(options.changeCount > before.changeCount);
}
