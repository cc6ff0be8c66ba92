// The page on which the user picks the type of the chart, its direction and its subtype by their pictures.
#include <array>

#include "designer/experts/chart/chart_pages.h"
#include "designer/experts/chart/chart_sheet.h"
#include "framework/app/message.h"
#include "platform/window/list_view.h"
#include "text_ids.h"

namespace vr {

namespace chart_type_page {

constexpr int kMostSubtypes = 6;

struct TypeRow {
  ChartType type;
  int subtypes;
  uint32_t firstHint;  // the text that describes its first subtype
  int picture;         // its place in the pictures of each subtype; a horizontal one follows
  bool hasDirection = false;
};
constexpr TypeRow kTypes[] = {
    {ChartType::Bar, 6, textId::barChartHints, 0, true},
    {ChartType::Line, 6, textId::lineChartHints, 2, true},
    {ChartType::Area, 4, textId::areaChartHints, 4, true},
    {ChartType::Pie, 4, textId::pieChartHints, 6},
    {ChartType::Doughnut, 3, textId::doughnutChartHints, 7},
    {ChartType::Riser, 4, textId::riserChartHints, 8},
    {ChartType::Surface, 3, textId::surfaceChartHints, 9},
    {ChartType::Scatter, 1, textId::scatterChartHints, 10},
    {ChartType::Radar, 2, textId::radarChartHints, 11},
    {ChartType::Bubble, 1, textId::bubbleChartHint, 12},
    {ChartType::Stock, 2, textId::stockChartHints, 13},
};

const TypeRow* rowOf(ChartType type) {
  return size_t(type) < std::size(kTypes) ? &kTypes[size_t(type)] : nullptr;
}

constexpr ChartSubtype subtypeOf(ChartType type, int number) {
  return ChartSubtype(int32_t(type) * 10 + number);
}

}  // namespace chart_type_page

using namespace chart_type_page;

class VChartExpertTypePage : public QMPropertyPage {
 public:
  explicit VChartExpertTypePage(VChartExpertSheet& sheet) : QMPropertyPage(kPage), sheet_(sheet) {}

 private:
  // clang-format off
  enum : uint16_t { kPage = 16735, kAutomatic = 17273, kTypeList = 17387, kVertical, kHorizontal, kHint = 17400,
                    kFirstSubtype = 17414, kNotAvailable = 17700 };
  // clang-format on
  static constexpr ChoiceOf<VRGraphDirection> kDirections[] = {{kVertical, vrVerticalGraph},
                                                               {kHorizontal, vrHorizontalGraph}};

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  int subtypeNumber() const;  // -1: the chart has none of the list
  void showSubtypes(const TypeRow&);
  void chooseType();
  void chooseSubtype(int number);

  ChartStyleSettings& settings() const { return sheet_.settings(); }

  VChartExpertSheet& sheet_;
  std::array<CImageList, kMostSubtypes> pictures_;
};

bool VChartExpertTypePage::OnInitDialog() {
  constexpr Color kIconMask = rgb(255, 255, 255), kPictureMask = rgb(192, 192, 192);
  constexpr int kIconWidth = 16, kPictureWidth = 54;
  for (size_t i = 0; i < pictures_.size(); ++i)
    pictures_[i] = CImageList("CHARTSUBTYPE" + std::to_string(i) + "BUTTONS", kPictureWidth, kPictureMask);

  auto& list = control<CListCtrl>(kTypeList);
  list.ModifyStyle(0, LVS_NOCOLUMNHEADER);
  list.SetExtendedStyle(LVS_EX_FULLROWSELECT);
  list.SetImageList(CImageList("17240", kIconWidth, kIconMask), LVSIL_SMALL);
  list.InsertColumn(0, "");
  for (int i = 0; i < int(std::size(kTypes)); ++i)
    list.InsertItem(i, resourceText(textId::chartTypes + uint32_t(i)), i);
  return QMPropertyPage::OnInitDialog();
}

void VChartExpertTypePage::DoDataExchange(CDataExchange& x) {
  if (x.save) return;  // The settings have what the user did.
  auto& list = control<CListCtrl>(kTypeList);
  constexpr uint32_t kChosen = LVIS_SELECTED | LVIS_FOCUSED;
  if (rowOf(settings().types.type)) {
    list.SetItemState(int(settings().types.type), kChosen, kChosen);
    list.EnsureVisible(int(settings().types.type));
  } else {
    list.SetItemState(-1, 0, kChosen);
  }
  DDX_Radio(x, settings().direction, kDirections);
  setChecked(kAutomatic, settings().setsOptionsByItself);
}

int VChartExpertTypePage::subtypeNumber() const {
  const auto& [type, subtype] = settings().types;
  const int number = int32_t(subtype) - int32_t(type) * 10;
  const TypeRow* row = rowOf(type);
  return row && number >= 0 && number < row->subtypes ? number : -1;
}

void VChartExpertTypePage::showSubtypes(const TypeRow& row) {
  const int picture = row.picture + (row.hasDirection && settings().direction == vrHorizontalGraph);
  for (int i = 0; i < row.subtypes; ++i)
    control<CButton>(uint16_t(kFirstSubtype + i)).SetBitmap(pictures_[size_t(i)].GetImage(picture));
  const int chosen = subtypeNumber();
  setText(kHint, chosen < 0 ? "" : resourceText(row.firstHint + uint32_t(chosen)));
}

void VChartExpertTypePage::UpdateControls() {
  auto& list = control<CListCtrl>(kTypeList);
  list.SetColumnWidth(0, list.GetClientRect().width());
  const TypeRow* row = rowOf(settings().types.type);
  show({kVertical, kHorizontal}, row && row->hasDirection);
  show(kNotAvailable, !row);
  for (int i = 0; i < kMostSubtypes; ++i) {
    const auto button = uint16_t(kFirstSubtype + i);
    show(button, row && i < row->subtypes);
    setChecked(button, i == subtypeNumber());
  }
  if (row)
    showSubtypes(*row);
  else
    setText(kHint, "");
}

// ---- What the user does

// The subtype of the same number stays chosen, if the new type has one.
void VChartExpertTypePage::chooseType() {
  const int chosen = control<CListCtrl>(kTypeList).GetNextItem(-1, LVNI_SELECTED);
  ChartTypes& types = settings().types;
  if (chosen < 0 || ChartType(chosen) == types.type) return;
  const int number = subtypeNumber();
  types.type = ChartType(chosen);
  types.subtype = subtypeOf(types.type, number > 0 && number < rowOf(types.type)->subtypes ? number : 0);
  sheet_.OnTypeChanged();
}

void VChartExpertTypePage::chooseSubtype(int number) {
  settings().types.subtype = subtypeOf(settings().types.type, number);
  sheet_.OnTypeChanged();
}

intptr_t VChartExpertTypePage::OnMessage(const Msg& m) {
  if (m.id == WM_COMMAND && m.code() == BN_CLICKED && m.control() >= kFirstSubtype &&
      m.control() < kFirstSubtype + kMostSubtypes) {
    chooseSubtype(m.control() - kFirstSubtype);
    return 0;
  }
  switch (m.key()) {
    case notify(kTypeList, LVN_ITEMCHANGED): chooseType(); return 0;
    case command(kVertical): settings().direction = vrVerticalGraph; return 0;
    case command(kHorizontal): settings().direction = vrHorizontalGraph; return 0;
    case command(kAutomatic):
      settings().setsOptionsByItself = isChecked(kAutomatic);
      sheet_.OnTypeChanged();
      return 0;
  }
  return QMPropertyPage::OnMessage(m);
}

std::unique_ptr<QMPropertyPage> makeChartTypePage(VChartExpertSheet& sheet) {
  return std::make_unique<VChartExpertTypePage>(sheet);
}

}  // namespace vr
