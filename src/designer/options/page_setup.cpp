#include "designer/options/page_setup.h"

#include "designer/common/measurement.h"
#include "dialogs/page-setup.h"
#include "framework/dialogs/dialog.h"
#include "platform/window/controls.h"

namespace vr {
namespace {

constexpr int32_t kLeastContent = 180;  // twips that the margins leave of the page, if it is so large

struct MarginSide {
  uint16_t edit, unit;  // the controls of its length, and of the unit behind that
  int32_t PageMargins::*margin;
  int32_t PageMargins::*
      before;  // The opposite one is entered first, and leaves that much less. Null: this one is first.
  int32_t Size::*length;
};

class VPageSetupDialog : public QMDialog {
 public:
  VPageSetupDialog(CWnd* parent, const PageMargins& own, const PageMargins& defaults, Size paper)
      : QMDialog(kTemplate, parent), own_(own), defaults_(defaults), paper_(paper) {
    margins_ = shown_ = PageMargins(defaults).Merge(own);
  }

  PageMargins GetMargins() const;

 private:
  using enum pageSetupDialog::Id;
  static constexpr MarginSide kMarginSides[] = {
      {kLeft, kLeftUnit, &PageMargins::left, nullptr, &Size::cx},
      {kRight, kRightUnit, &PageMargins::right, &PageMargins::left, &Size::cx},
      {kTop, kTopUnit, &PageMargins::top, nullptr, &Size::cy},
      {kBottom, kBottomUnit, &PageMargins::bottom, &PageMargins::top, &Size::cy},
  };

  void DoDataExchange(CDataExchange&) override;
  intptr_t OnMessage(const Msg&) override;
  void checkRoom(CDataExchange&, const MarginSide&) const;

  const PageMargins own_, defaults_;
  const Size paper_;
  PageMargins margins_, shown_;  // as they are now, and as they were first
  bool useDefaults_ = own_ == PageMargins();
  bool typed_ = false;  // Margins that nobody has typed are not checked.
};

void VPageSetupDialog::DoDataExchange(CDataExchange& x) {
  DDX_Check(x, kUseDefaults, useDefaults_);
  for (const MarginSide& side : kMarginSides) {
    DDX_Measurement(x, side.edit, margins_.*side.margin);
    DDX_MeasurementUnit(x, side.unit);
    if (x.save && typed_) checkRoom(x, side);
  }
}

void VPageSetupDialog::checkRoom(CDataExchange& x, const MarginSide& side) const {
  const int32_t length = paper_.*side.length, taken = side.before ? margins_.*side.before : 0;
  DDV_MeasurementRange(x, margins_.*side.margin, 0, length - taken - std::min(length, kLeastContent));
}

intptr_t VPageSetupDialog::OnMessage(const Msg& m) {
  if (m.key() == command(kUseDefaults)) {
    useDefaults_ = isChecked(kUseDefaults);
    if (!useDefaults_) return 0;
    typed_ = false;
    margins_ = defaults_;
    UpdateData(false);
    return 0;
  }
  for (const MarginSide& side : kMarginSides)
    if (m.key() == command(side.edit, EN_CHANGE)) {
      typed_ = true;
      setChecked(kUseDefaults, false);
      return 0;
    }
  return QMDialog::OnMessage(m);
}

PageMargins VPageSetupDialog::GetMargins() const {
  if (useDefaults_) return {};
  if (own_ == PageMargins()) return margins_;
  // A margin that was not set, and that nobody has changed, is still the default.
  PageMargins margins = margins_;
  for (const MarginSide& side : kMarginSides)
    if (margins.*side.margin == shown_.*side.margin) margins.*side.margin = own_.*side.margin;
  return margins;
}

}  // namespace

std::optional<PageMargins> askForPageMargins(CWnd* parent, const PageMargins& margins,
                                             const PageMargins& defaults, Size paper) {
  VPageSetupDialog dialog(parent, margins, defaults, paper);
  if (dialog.DoModal() != IDOK) return {};
  return dialog.GetMargins();
}

}  // namespace vr
