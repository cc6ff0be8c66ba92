/*
 * Ties three text controls to the shared database options by a table of rows, and adds to
 * OptionsPage only a button that browses for the data folder.
 */
#include "designer/database/options/defaults_page.h"

#include "dialogs/data-source-options.h"
#include "framework/options/options_store.h"

namespace vr {

namespace data_source_page {
using namespace format_rows;
using V = DatabaseOptionsGroup;

using enum dataSourceDefaultsPage::Id;

constexpr FormatRow<V> kRows[] = {
    text<&V::DataDirectory>(kDataDirectory),
    text<&V::DatabaseSelector>(kDatabaseSelector),
    text<&V::IndexSelector>(kIndexSelector),
};
}  // namespace data_source_page

VDataSourceDefaultsPage::VDataSourceDefaultsPage() : OptionsPage(data_source_page::kTemplate) {
  AddOptions(GetDatabaseOptions, data_source_page::kRows);
}

intptr_t VDataSourceDefaultsPage::OnMessage(const Msg& m) {
  // All other messages must go on to OptionsPage, or the page would lose its usual behaviour.
  if (m.key() != command(data_source_page::kBrowse)) return OptionsPage::OnMessage(m);
  BrowseForFolder(data_source_page::kDataDirectory);
  return 0;
}

}  // namespace vr
