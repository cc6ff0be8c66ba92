/*
 * Shows the component's OLAP database types as a list of pictures and names, and answers the one
 * chosen. Setup builds one object per readable type, which borrows the type's picture from the
 * component until the dialog is destroyed. The list box does not own these objects: its rows hold
 * their addresses, and both drawing and choosing go through them. The answer is a copy, so it
 * outlives the dialog.
 */
#include "designer/olap/database_type_dialog.h"

#include <vector>

#include "designer/controls/dialog_with_help.h"
#include "dialogs/olap-cube.h"
#include "framework/controls/row_text.h"
#include "framework/dialogs/control_object.h"
#include "olap/cubes/component_error.h"
#include "platform/com/bstr.h"
#include "platform/draw/dc.h"
#include "platform/window/application.h"
#include "platform/window/image_list.h"
#include "platform/window/wait_cursor.h"

namespace vr {
namespace {

// A type with its picture, which goes back to the component.
class ListedType {
 public:
  ListedType(IOlapDatabaseTypes& types, int16_t index) : types_(types), index_(index) {}
  // A copy would release the same picture a second time.
  ListedType(const ListedType&) = delete;
  ~ListedType() {
    if (pictureId_) static_cast<void>(types_.ReleasePicture(index_, pictureId_));
  }

  bool Read() {
    Bstr library, displayText;
    if (failed(types_.GetTypeName(index_, library.out())) ||
        failed(types_.GetDisplayText(index_, displayText.out())) ||
        failed(types_.GetPicture(index_, &pictureId_)))
      return false;
    type = {library.text(), displayText.text()};
    // A picture that cannot be loaded is no failure: the type is then listed by its text alone.
    picture = LoadBitmap(std::to_string(pictureId_));
    return true;
  }

  OlapDatabaseType type;
  std::optional<Bitmap> picture;

 private:
  IOlapDatabaseTypes& types_;
  const int16_t index_;
  uint32_t pictureId_ = 0;
};

// Shows the picture of each type before its text. Each row's data is its ListedType.
class VOLAPDatabaseTypeList : public CListBox {
 public:
  void Add(const ListedType& type) {
    // The row keeps a bare address, so the object must neither move nor go while the list is in
    // use.
    SetItemData(AddString(type.type.displayText), uintptr_t(&type));
    if (!type.picture) return;
    widest_ = std::max(widest_, type.picture->width());
    // Rows only grow: a picture 16 pixels high needs 16 + 2 * 2 = 20, and a lower one added later
    // changes nothing.
    if (const int height = type.picture->height() + 2 * kAbove; GetItemHeight() < height)
      SetItemHeight(0, height);
  }
  const ListedType* GetSelected() const {
    const int row = GetCurSel();
    return row < 0 ? nullptr : reinterpret_cast<const ListedType*>(GetItemData(row));
  }

  bool DrawItem(DRAWITEMSTRUCT& item) override {
    CDC& dc = *item.dc;
    const bool selected = item.state & ODS_SELECTED;
    dc.FillSolidRect(item.box, GetSysColor(selected ? COLOR_HIGHLIGHT : COLOR_WINDOW));
    // An empty list can still be asked to draw, with item -1; only the background is painted then.
    if (item.item < 0) return true;
    const auto& listed = *reinterpret_cast<const ListedType*>(GetItemData(item.item));
    if (listed.picture) {
      const Rect whole{0, 0, listed.picture->width(), listed.picture->height()};
      dc.DrawBitmap(*listed.picture, whole.moved({item.box.left + kBeside, item.box.top + kAbove}), whole);
    }
    // The texts line up past the widest picture: with pictures 16 and 24 pixels wide, they start 4
    // + 24 + 4 = 32 from the left.
    drawRowText(item, GetFont(), kBeside + widest_ + kBeside, listed.type.displayText);
    return true;
  }

 private:
  static constexpr int kBeside = 4, kAbove = 2;  // pixels around the pictures
  int widest_ = 0;                               // picture
};

class VOLAPDatabaseTypeDialog : public DialogWithHelp {
 public:
  VOLAPDatabaseTypeDialog(CWnd* parent, IOlapDatabaseTypes& types)
      : DialogWithHelp(parent, kTemplate), types_(types) {}

  OlapDatabaseType chosen;

 private:
  using enum cubeTypeDialog::Id;

  void SetupDialog() override {
    DialogWithHelp::SetupDialog();
    const CWaitCursor wait;
    int16_t count = 0;
    if (const HRESULT h = types_.GetCount(&count); failed(h))
      return QMReportError(setComponentError(error::olapTypesFailed, h), this);
    for (int16_t i = 0; i < count; ++i) {
      // A type that cannot be read is skipped, so a row's number may differ from i; the object
      // keeps i for its calls to the component. It lives on the heap, so its address survives the
      // growth of listed_.
      auto type = std::make_unique<ListedType>(types_, i);
      if (!type->Read()) continue;
      list_.Add(*type);
      listed_.push_back(std::move(type));
    }
    list_.SetCurSel(0);
  }
  void UpdateControls() override { enable(IDOK, list_.GetSelected() != nullptr); }
  bool TransferData(bool save) override {
    if (!save) return DialogWithHelp::TransferData(save);
    const ListedType* selected = list_.GetSelected();
    if (!selected) return false;
    chosen = selected->type;
    return DialogWithHelp::TransferData(save);
  }
  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kTypes, LBN_DBLCLK): OnOK(); return 0;
    }
    return DialogWithHelp::OnMessage(m);
  }

  IOlapDatabaseTypes& types_;
  // Declared before list_ and so destroyed after it: the addresses in the rows stay good as long
  // as the list lives.
  std::vector<std::unique_ptr<ListedType>> listed_;
  ControlObject<VOLAPDatabaseTypeList> list_{this, kTypes};
};

}  // namespace

std::optional<OlapDatabaseType> askForOlapDatabaseType(CWnd* parent, IOlapDatabaseTypes& types) {
  VOLAPDatabaseTypeDialog dialog(parent, types);
  if (dialog.DoModal() != IDOK) return {};
  return dialog.chosen;
}

}  // namespace vr
