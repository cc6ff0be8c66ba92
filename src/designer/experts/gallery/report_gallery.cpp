/*
 * Lets the user choose between an expert from a list, a blank report and an existing one, and
 * turns the choice into an ExpertKind. The row number ties the list together: it indexes kOffered,
 * the names, the hints and the icons, so rows have to stay in the order of that table. A change of
 * the radio buttons goes through chooseStart and a change of row through chooseExpert, and both
 * use showExpert to renew hint and picture. The kind itself is worked out only when the dialog's
 * data is saved.
 */
#include "designer/experts/gallery/report_gallery.h"

#include "framework/app/message.h"
#include "olap/cubes/database_manager.h"
#include "platform/window/list_view.h"
#include "text_ids.h"

namespace vr {
namespace {

// In the order of their names and hints. The last one needs a library that opens cubes.
struct OfferedExpert {
  ExpertKind kind;
  uint16_t picture;  // what its report looks like
};
constexpr OfferedExpert kOffered[] = {{ExpertKind::Standard, 16830},
                                      {ExpertKind::FormLetter, 16826},
                                      {ExpertKind::Form, 16824},
                                      {ExpertKind::CrossTab, 16820},
                                      {ExpertKind::ContainSubreport, 16831},
                                      {ExpertKind::MailingLabels, 16828},
                                      {ExpertKind::DrillDown, 16823},
                                      {ExpertKind::Olap, 16827}};

// Without the cube interfaces the list has 7 of the 8 rows. Dropping one from the count removes
// the right expert only because Olap stands last. The error is cleared because the dialog works
// without it.
int countOffered() {
  OLAPDatabaseManager::Interfaces component;
  if (!OLAPDatabaseManager::GetInterfaces(component)) return int(std::size(kOffered));
  QMClearError();
  return int(std::size(kOffered)) - 1;
}

constexpr uint32_t kChosen = LVIS_SELECTED | LVIS_FOCUSED;

// The picture as it looks when it is disabled: without its colours, and pale.
std::optional<Bitmap> greyed(std::optional<Bitmap> picture) {
  // A picture that could not be loaded passes through untouched.
  for (int y = 0; picture && y < picture->height(); ++y)
    for (int x = 0; x < picture->width(); ++x) {
      uint32_t& pixel = picture->row(y)[x];
      const uint32_t red = pixel >> 16 & 0xFF, green = pixel >> 8 & 0xFF, blue = pixel & 0xFF;
      // Green counts twice in the brightness, which is then mixed with two parts of white. Pure
      // red gives 255 / 4 = 63 and (63 + 510) / 3 = 191; black becomes 170 and white stays 255.
      const uint32_t grey = ((red + 2 * green + blue) / 4 + 2 * 0xFF) / 3;
      pixel = (pixel & 0xFF000000) | grey << 16 | grey << 8 | grey;
    }
  return picture;
}

}  // namespace

CListCtrl& VReportGalleryDialog::experts() const {
  return control<CListCtrl>(kExperts);
}

void VReportGalleryDialog::SetupDialog() {
  constexpr Color kIconMask = rgb(255, 255, 255);
  constexpr int kIconWidth = 16;
  CListCtrl& list = experts();
  list.ModifyStyle(0, LVS_NOCOLUMNHEADER | LVS_SINGLESEL | LVS_SHOWSELALWAYS);
  list.SetExtendedStyle(LVS_EX_FULLROWSELECT);
  list.SetImageList(CImageList("16833", kIconWidth, kIconMask), LVSIL_SMALL);
  list.InsertColumn(0, "", HDF_LEFT, list.GetClientRect().width());
  for (int i = 0, count = countOffered(); i < count; ++i)
    list.InsertItem(i, resourceText(textId::expertChoices + uint32_t(i)), i);
  TDialog::SetupDialog();
  // Reads the radio buttons, so it has to follow the setup by the base class. It also moves the
  // focus into the list, which focusSet_ records.
  chooseStart();
  focusSet_ = true;
}

void VReportGalleryDialog::DoDataExchange(CDataExchange& x) {
  DDX_Radio(x, start_, kStarts);
  if (x.save)
    result_ = start_ == Start::Expert  ? kOffered[expert_].kind
              : start_ == Start::Blank ? kBlankReport
                                       : kExistingReport;
}

intptr_t VReportGalleryDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kByExpert):
    case command(kBlank):
    case command(kExisting): chooseStart(); return 0;
    case notify(kExperts, LVN_ITEMCHANGED): chooseExpert(); return 0;
    case notify(kExperts, NM_DBLCLK):
      if (experts().GetSelectedCount()) OnOK();
      return 0;
  }
  const intptr_t answer = TDialog::OnMessage(m);
  // WM_SIZE can arrive before the list exists.
  if (m.id == WM_SIZE && GetDlgItem(kExperts))
    experts().SetColumnWidth(0, experts().GetClientRect().width());  // A whole row is marked.
  return answer;
}

void VReportGalleryDialog::chooseStart() {
  UpdateData(true);
  const bool byExpert = start_ == Start::Expert;
  enable({kExperts, kHint}, byExpert);
  // Item -1 stands for all rows, so this clears the selection, while expert_ keeps the row for a
  // later return. UpdateData has set start_ by now, which makes chooseExpert ignore the
  // notifications that the clearing causes.
  experts().SetItemState(byExpert ? expert_ : -1, byExpert ? kChosen : 0, kChosen);
  if (byExpert) {
    experts().EnsureVisible(expert_);
    experts().SetFocus();
  }
  showExpert();
}

// A click into the empty part of the list leaves the expert selected.
void VReportGalleryDialog::chooseExpert() {
  if (start_ != Start::Expert) return;
  const int selected = experts().GetNextItem(-1, LVNI_SELECTED);
  // Selecting the row again sends another notification, but then the selected row equals expert_
  // and nothing more happens.
  if (selected < 0) {
    experts().SetItemState(expert_, kChosen, kChosen);
  } else if (selected != expert_) {
    expert_ = selected;
    showExpert();
  }
}

void VReportGalleryDialog::showExpert() {
  setText(kHint, resourceText(textId::expertHints + uint32_t(expert_)));
  std::optional<Bitmap> picture = LoadBitmap(std::to_string(kOffered[expert_].picture));
  preview_.SetBitmap(start_ == Start::Expert ? std::move(picture) : greyed(std::move(picture)));
}

}  // namespace vr
