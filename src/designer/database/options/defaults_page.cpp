#include "designer/database/options/defaults_page.h"

#include "framework/options/options_store.h"

namespace vr {

namespace data_source_page {
using namespace format_rows;
using V = DatabaseOptionsGroup;

constexpr uint16_t kTemplate = 16388, kBrowse = 16422, kDataDirectory = 16423;

constexpr FormatRow<V> kRows[] = {
    text<&V::DataDirectory>(kDataDirectory),
    text<&V::DatabaseSelector>(16424),
    text<&V::IndexSelector>(16425),
};
}  // namespace data_source_page

VDataSourceDefaultsPage::VDataSourceDefaultsPage() : OptionsPage(data_source_page::kTemplate) {
  AddOptions(GetDatabaseOptions, data_source_page::kRows);
}

intptr_t VDataSourceDefaultsPage::OnMessage(const Msg& m) {
  if (m.key() != command(data_source_page::kBrowse)) return OptionsPage::OnMessage(m);
  BrowseForFolder(data_source_page::kDataDirectory);
  return 0;
}

}  // namespace vr
