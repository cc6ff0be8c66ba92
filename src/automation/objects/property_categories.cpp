#include "automation/objects/property_categories.h"

#include <algorithm>
#include <span>

#include "framework/app/message.h"
#include "platform/com/bstr.h"
#include "text_ids.h"

namespace vr {
namespace {

enum OwnCategory : int32_t { Numbers = 100, Currencies, Booleans, Dates, Times, Pictures, Graphs };

constexpr uint32_t kOwnNames[] = {textId::numberFormatCategory,  textId::currencyFormatCategory,
                                  textId::booleanFormatCategory, textId::dateFormatCategory,
                                  textId::timeFormatCategory,    textId::pictureFormatCategory,
                                  textId::graphFormatCategory};

// A run of dispatch ids, which model/ids.vri lists.
struct CategoryRow {
  int32_t first, last, category;
};
constexpr CategoryRow kOfObjects[] = {
    {102, 105, PROPCAT_Position},
    {106, 113, PROPCAT_Appearance},
    {114, 116, PROPCAT_Behavior},
    {117, 117, PROPCAT_Text},
    {118, 118, PROPCAT_Font},
    {120, 120, PROPCAT_Behavior},
    {122, 123, PROPCAT_Behavior},
    {124, 124, Numbers},
    {125, 125, PROPCAT_Behavior},
    {126, 132, Numbers},
    {133, 136, Currencies},
    {137, 137, Booleans},
    {138, 146, Dates},
    {147, 155, Times},
    {156, 156, PROPCAT_Behavior},
    {200, 200, PROPCAT_Appearance},
    {202, 203, PROPCAT_Position},
    {204, 204, PROPCAT_Appearance},
    {208, 208, PROPCAT_Appearance},
    {209, 209, PROPCAT_Behavior},
    {237, 242, Pictures},
    {353, 364, Graphs},
    {366, 368, Graphs},
    {372, 372, Graphs},
    {399, 403, Dates},
    {412, 438, Graphs},
    {458, 458, Graphs},
    {497, 498, Numbers},
    {499, 502, PROPCAT_Text},
    {504, 507, PROPCAT_Text},
    {508, 517, PROPCAT_Font},
};
constexpr CategoryRow kOfSections[] = {
    {105, 105, PROPCAT_Position}, {112, 112, PROPCAT_Appearance}, {114, 114, PROPCAT_Behavior},
    {116, 116, PROPCAT_Behavior}, {193, 198, PROPCAT_Behavior},
};

}  // namespace

int32_t categoryOfProperty(PropertiesOf whose, int32_t dispatchId) {
  const std::span<const CategoryRow> rows =
      whose == PropertiesOf::Section ? std::span<const CategoryRow>(kOfSections) : kOfObjects;
  const auto row = std::ranges::find_if(
      rows, [&](auto& run) { return dispatchId >= run.first && dispatchId <= run.last; });
  return row == rows.end() ? int32_t(PROPCAT_Misc) : row->category;
}

HRESULT nameOfCategory(PropertiesOf whose, int32_t category, BSTR* name) {
  *name = nullptr;
  if (whose == PropertiesOf::Section || category < Numbers || category > Graphs) return S_OK;
  *name = SysAllocString(resourceText(kOwnNames[category - Numbers]));
  return *name ? S_OK : E_OUTOFMEMORY;
}

}  // namespace vr
