// The page on which the user picks the type of the chart, its direction and its subtype by their pictures.
#include <array>

#include "designer/experts/chart/chart_pages.h"
#include "designer/experts/chart/chart_sheet.h"
#include "dialogs/chart-expert.h"
#include "framework/app/message.h"
#include "platform/window/list_view.h"
#include "text_ids.h"

namespace vr {

namespace chart_type_page {

// The picture's number in the list of any subtype. Each type has one picture there, or an upright and a lying
// one.
int pictureOf(ChartType type, VRGraphDirection direction) {
  // Adds up the pictures of all types before this one. If type 0 has a direction and type 1 has
  // none, type 2 starts at picture 2 + 1 = 3, and its lying form is picture 4. The type must be in
  // the table, as the rows are used without a test for null.
  int picture = 0;
  for (int32_t before = 0; before < int32_t(type); ++before)
    picture += findChartType(ChartType(before))->hasDirection ? 2 : 1;
  return picture + (findChartType(type)->hasDirection && direction == vrHorizontalGraph);
}

}  // namespace chart_type_page

// The settings hold what is chosen, and the page only mirrors them. A click changes the settings
// first, and the sheet is told when the type, the subtype or the automatic options change.
class VChartExpertTypePage : public QMPropertyPage {
 public:
  explicit VChartExpertTypePage(VChartExpertSheet& sheet) : QMPropertyPage(kTemplate), sheet_(sheet) {}

 private:
  using enum chartExpertTypePage::Id;
  static constexpr int kMostSubtypes = 6;  // The page has so many buttons.
  static constexpr ChoiceOf<VRGraphDirection> kDirections[] = {{kVertical, vrVerticalGraph},
                                                               {kHorizontal, vrHorizontalGraph}};

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  int subtypeNumber() const;  // -1: the chart has none of the list
  void showSubtypes(const ChartTypeRow&);
  void chooseType();
  void chooseSubtype(int number);

  ChartStyleSettings& settings() const { return sheet_.settings(); }

  VChartExpertSheet& sheet_;
  // One image list for each subtype button, indexed by the button's number; within a list,
  // pictureOf() gives the image.
  std::array<CImageList, kMostSubtypes> pictures_;
};

bool VChartExpertTypePage::OnInitDialog() {
  // Pixels of these colours are transparent: white in the small icons, light grey in the subtype
  // pictures.
  constexpr Color kIconMask = rgb(255, 255, 255), kPictureMask = rgb(192, 192, 192);
  constexpr int kIconWidth = 16, kPictureWidth = 54;
  for (size_t i = 0; i < pictures_.size(); ++i)
    pictures_[i] = CImageList("CHARTSUBTYPE" + std::to_string(i) + "BUTTONS", kPictureWidth, kPictureMask);

  auto& list = control<CListCtrl>(kTypeList);
  list.ModifyStyle(0, LVS_NOCOLUMNHEADER);
  list.SetExtendedStyle(LVS_EX_FULLROWSELECT);
  list.SetImageList(CImageList("17240", kIconWidth, kIconMask), LVSIL_SMALL);
  list.InsertColumn(0, "");
  // Types are numbered from 0 without gaps, up to the first one that the table lacks. A row's
  // number is therefore its ChartType, which DoDataExchange() and chooseType() rely on.
  for (int i = 0; findChartType(ChartType(i)); ++i)
    list.InsertItem(i, resourceText(textId::chartTypes + uint32_t(i)), i);
  return QMPropertyPage::OnInitDialog();
}

void VChartExpertTypePage::DoDataExchange(CDataExchange& x) {
  if (x.save) return;  // The settings have what the user did.
  auto& list = control<CListCtrl>(kTypeList);
  constexpr uint32_t kChosen = LVIS_SELECTED | LVIS_FOCUSED;
  if (findChartType(settings().types.type)) {
    // This may send LVN_ITEMCHANGED, but chooseType() then finds the type unchanged and does
    // nothing.
    list.SetItemState(int(settings().types.type), kChosen, kChosen);
    list.EnsureVisible(int(settings().types.type));
  } else {
    // Item -1 stands for all items, so a type outside the table leaves nothing selected.
    list.SetItemState(-1, 0, kChosen);
  }
  DDX_Radio(x, settings().direction, kDirections);
  setChecked(kAutomatic, settings().setsOptionsByItself);
}

int VChartExpertTypePage::subtypeNumber() const {
  const ChartSubtypeRow* row = findChartSubtype(settings().types);
  // The distance between pointers is the subtype's number, so both calls must refer to the same
  // table; its third row gives 2.
  return row ? int(row - subtypesOf(row->type).data()) : -1;
}

void VChartExpertTypePage::showSubtypes(const ChartTypeRow& row) {
  const ChartType type = settings().types.type;
  const int picture = chart_type_page::pictureOf(type, settings().direction);
  // Needs no more subtypes than there are buttons and image lists, which is kMostSubtypes.
  for (size_t i = 0; i < subtypesOf(type).size(); ++i)
    control<CButton>(uint16_t(kFirstSubtype + i)).SetBitmap(pictures_[i].GetImage(picture));
  const int chosen = subtypeNumber();
  // The hints of a type follow each other in the resources, in the order of its subtypes.
  setText(kHint, chosen < 0 ? "" : resourceText(row.hints + uint32_t(chosen)));
}

void VChartExpertTypePage::UpdateControls() {
  auto& list = control<CListCtrl>(kTypeList);
  // The one column is as wide as the list, so the names have all the room there is.
  list.SetColumnWidth(0, list.GetClientRect().width());
  const ChartTypeRow* row = findChartType(settings().types.type);
  const int subtypes = int(subtypesOf(settings().types.type).size());
  show({kVertical, kHorizontal}, row && row->hasDirection);
  show(kNotAvailable, !row);
  for (int i = 0; i < kMostSubtypes; ++i) {
    const auto button = uint16_t(kFirstSubtype + i);
    show(button, i < subtypes);
    // Without a listed subtype the number is -1, which no button matches, so all are cleared.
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
  // The list also reports the row that loses its selection, and at that moment there may be none
  // selected.
  const int chosen = control<CListCtrl>(kTypeList).GetNextItem(-1, LVNI_SELECTED);
  ChartTypes& types = settings().types;
  if (chosen < 0 || ChartType(chosen) == types.type) return;
  // Read before the type changes, because the number is looked up among the subtypes of the
  // present type. A chart without a listed subtype counts as number 0.
  const auto number = size_t(std::max(subtypeNumber(), 0));
  types.type = ChartType(chosen);
  const auto subtypes = subtypesOf(types.type);
  // Number 2 stays 2 if the new type has three subtypes, but number 4 falls back to 0.
  types.subtype = subtypes[number < subtypes.size() ? number : 0].subtype;
  sheet_.OnTypeChanged();
}

void VChartExpertTypePage::chooseSubtype(int number) {
  const auto subtypes = subtypesOf(settings().types.type);
  // As a size_t, a negative number becomes a huge one, so this test turns it away too.
  if (size_t(number) >= subtypes.size()) return;
  settings().types.subtype = subtypes[size_t(number)].subtype;
  sheet_.OnTypeChanged();
}

intptr_t VChartExpertTypePage::OnMessage(const Msg& m) {
  // The subtype buttons have consecutive numbers from kFirstSubtype on, so the distance from it is
  // the subtype's number.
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
      // Stored before the call, so that the sheet finds the new value when it reacts.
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
