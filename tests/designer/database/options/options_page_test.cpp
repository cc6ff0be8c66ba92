#include "designer/database/options/options_page.h"

#include "designer/database/options/edited_page.h"

using namespace vr;

namespace {

constexpr uint16_t kPage = 16387, kUseIndexes = 16432, kGroupOnServer = 17273, kSortFields = 17644,
                   kIgnoreCase = 16482, kTablesLike = 16464, kBoth = 17123;

}  // namespace

TEST_CASE("The user changes what the explorer lists and how databases are read") {
  DatabaseOptionsGroup& options = GetDatabaseOptions();
  options.GroupingOnServer = true;
  const DatabaseOptionsGroup before = options;
  CHECK(!editPage<VDatabaseOptionsPage>(DialogScript(kPage).check(kSortFields), IDCANCEL));
  CHECK(options.SortFieldNames == before.SortFieldNames);

  // The last letter of the pattern does not fit whole.
  CHECK(editPage<VDatabaseOptionsPage>(DialogScript(kPage)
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
