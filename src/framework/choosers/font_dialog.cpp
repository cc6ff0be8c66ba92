/*
 * Runs the modal dialog that edits a LOGFONT. The dialog works through a reference on the copy
 * that askForFont received by value, and that copy is returned only after OK. Face, style and size
 * each have a combo box of their own, and chosenFont() gathers what they say, both for the sample
 * and for the result. A new face refills the styles and the sizes. A valid size is remembered when
 * it is picked or left, so a faulty entry can fall back on it.
 */
#include "framework/choosers/font_dialog.h"

#include "dialogs/font.h"
#include "framework/app/message.h"
#include "framework/choosers/font_combos.h"
#include "framework/choosers/font_style_combo.h"
#include "framework/dialogs/dialog.h"
#include "framework/draw/shared_gdi.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

class QMFontDialog : public QMDialog {
 public:
  QMFontDialog(CWnd* parent, LOGFONT& font, CDC& device)
      : QMDialog(kTemplate, parent), font_(font), device_(device) {}

 private:
  using enum fontDialog::Id;

  bool OnInitDialog() override {
    // The first exchange fills these boxes, so they must be attached to their controls before it
    // runs.
    faces_.SubclassDlgItem(kFace, *this);
    styles_.SubclassDlgItem(kStyle, *this);
    sizes_.SubclassDlgItem(kSize, *this);
    return QMDialog::OnInitDialog();
  }

  void DoDataExchange(CDataExchange& x) override {
    DDX_Check(x, kStrikeout, font_.strikeOut);
    DDX_Check(x, kUnderline, font_.underline);
    if (!x.save) return showFont();
    x.control(kSize);  // gets the focus if the exchange fails
    if (!checkSize()) x.Fail();
    // Pressing Enter can choose OK without the face box ever losing the focus, so a typed name may
    // still be unresolved here.
    selectTypedFace();
    font_ = chosenFont();
  }

  void UpdateControls() override {
    setText(kDescription, faces_.GetKindHint());
    LOGFONT sample = chosenFont();
    // A negative height asks Windows for the height of the characters instead of the cell. It is
    // at least one pixel, because zero would mean a default size.
    sample.height = -std::max(TwipsToPixels({0, sample.height}).y, 1);
    sample.faceName = substituteFor(sample.faceName);  // the very font that a report is drawn with
    control(kSample).SetFont(sample);
  }

  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kFace, CBN_SELCHANGE): OnFontNameChange(); return 0;
      case command(kFace, CBN_KILLFOCUS): selectTypedFace(); return 0;
      case command(kSize, CBN_DROPDOWN): refillSizes(); return 0;
      case command(kSize, CBN_SELCHANGE):
      case command(kSize, CBN_KILLFOCUS): rememberSize(); return 0;
    }
    return QMDialog::OnMessage(m);
  }

  void showFont() {
    faces_.FillFontNames(device_, DEFAULT_CHARSET);
    faces_.SelectFontName(font_.faceName, font_.charSet);
    sizes_.FillSizes(device_, font_.faceName);
    sizes_.SetSize(font_.height);
    refillStyles();
    // Only now are there rows to choose from: the styles depend on the selected face, and
    // selecting one needs the filled list.
    styles_.SelectStyle({font_.weight, font_.italic});
  }

  // What the controls say now. A face that is not installed keeps its name.
  LOGFONT chosenFont() const {
    // Starts from the font as it was, so whatever no control determines is kept, such as the
    // character set of a face that is not installed.
    LOGFONT font = font_;
    if (const FontCharFormat* face = faces_.GetSelectedFace()) {
      font.faceName = face->faceName;
      font.charSet = face->charSet;
      font.pitchAndFamily = face->pitchAndFamily;
    } else if (!text(kFace).empty()) {
      font.faceName = faces_.GetTypedName();
    }
    // An invalid entry does not spoil the sample: the size last set stands in for it.
    font.height = isSizeValid() ? sizes_.GetSize() : sizes_.GetLastSetSize();
    font.weight = styles_.GetCurSelStyle().weight;
    font.italic = styles_.GetCurSelStyle().italic;
    font.strikeOut = isChecked(kStrikeout);
    font.underline = isChecked(kUnderline);
    return font;
  }

  // ---- The face

  void OnFontNameChange() {
    refillStyles();
    refillSizes();
  }

  void selectTypedFace() {
    // A selected row already settles the face and its script.
    if (faces_.GetSelectedFace()) return;
    const std::string name = faces_.GetTypedName();
    // If the name is that of the font being edited, its script is wanted again; any other name
    // takes whichever script is listed.
    faces_.SelectFontName(name, name == font_.faceName ? font_.charSet : DEFAULT_CHARSET);
    refillStyles();
  }

  void refillStyles() {
    const FontCharFormat* face = faces_.GetSelectedFace();
    // Without a selected face the kind is 0, for which FillStyles offers the usual four styles.
    styles_.FillStyles(device_, face ? face->faceName : "", face ? face->reserved : 0);
  }

  // ---- The size

  bool isSizeValid() const { return sizes_.GetFault().empty(); }

  // False: the user was told what is wrong with it.
  bool checkSize() {
    if (isSizeValid()) return true;
    applicationMessageBox(sizes_.GetFault(), MB_ICONINFORMATION, this);
    return false;
  }

  void rememberSize() {
    // This makes the size the one that chosenFont() falls back on.
    if (isSizeValid()) sizes_.SetSize(sizes_.GetSize());
  }

  void refillSizes() {
    // Read before the box is refilled, since filling removes what was typed.
    const LOGFONT font = chosenFont();  // with the last valid size, if what was typed is none
    // The answer is not needed: the user has been told, and the last valid size is put back below.
    checkSize();
    sizes_.FillSizes(device_, font.faceName);
    sizes_.SetSize(font.height);
  }

  LOGFONT& font_;
  CDC& device_;
  QMFontDialogNameCombo faces_;
  QMFontStyleCombo styles_;
  QMFontDialogSizeCombo sizes_;
};

}  // namespace

std::optional<LOGFONT> askForFont(CWnd* parent, LOGFONT font, CDC& device) {
  if (QMFontDialog(parent, font, device).DoModal() != IDOK) return {};
  return font;
}

}  // namespace vr
