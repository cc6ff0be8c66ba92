// The combo boxes that choose the face and the size of a font. Every device here has the same fonts, and all
// of them are scalable.
#pragma once
#include <deque>

#include "framework/controls/combo_boxes.h"
#include "framework/draw/char_format.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/font.h"

namespace vr {

// A box of a format bar. While it is disabled, nothing is selected.
class QMFormatBarCombo : public QMToolTipComboBox {
 public:
  std::string GetCurrentText() const;  // of the selected row, or else what was typed
  // Selects the first row that is the text, or begins with it. Without one the text stands in the field.
  void SelectOrSetText(std::string_view, bool exact);
  bool SetTextLimit(int characters);  // False: it has no field.
  int GetTextLimit() const { return textLimit_; }

 protected:
  intptr_t OnMessage(const Msg&) override;

 private:
  int textLimit_ = 0;
};

// The template says `ownerdraw sorted`. A face that is listed for several scripts reads "Face (Script)".
class QMFontNameCombo : public QMFormatBarCombo {
 public:
  // Set them before filling. With one entry for each name, a face is not listed again for other scripts.
  bool fixedPitchOnly = false, oneEntryPerName = false;

  void FillFontNames(CDC& device, uint8_t charSet);  // DEFAULT_CHARSET: all. The text that is shown stays.
  // DEFAULT_CHARSET takes any script, the Western one first. A face that is not listed stands in the field.
  void SelectFontName(std::string_view faceName, uint8_t charSet);
  // What was typed, in the letter case of the list. A face that is not installed keeps its name.
  std::string GetTypedName() const;
  const FontCharFormat* GetFace(int row) const;  // null: there is no such row
  const FontCharFormat* GetSelectedFace() const { return GetFace(GetCurSel()); }
  std::string GetKindHint() const;  // How the selected face prints; empty without one.

  bool DrawItem(DRAWITEMSTRUCT&) override;
  bool MeasureItem(MEASUREITEMSTRUCT&) override;

 protected:
  void AddFont(FontCharFormat);  // collects a face for the list that FillFontNames builds
  intptr_t OnMessage(const Msg&) override;

 private:
  void listCollectedFaces();
  void drawKind(CDC&, uint32_t fontType, Point);

  std::deque<FontCharFormat> collected_;
  std::deque<FontCharFormat> listed_;  // The data of the rows point here.
  std::optional<Bitmap> glyphs_;
};

// Sizes are twips, and are shown as points.
class QMFontSizeCombo : public QMFormatBarCombo {
 public:
  static constexpr int32_t kNoNumber = -2;

  void FillSizes(CDC& device, std::string_view faceName);
  void AddSize(int32_t twips);  // in its place, unless it is there
  void SetSize(int32_t twips);
  // What is shown, or what was set and is still shown; 0 for a negative number, or kNoNumber.
  int32_t GetSize() const;
  int32_t GetLastSetSize() const { return size_; }
  std::string GetFault() const;  // The message for a size that no font can have; empty if one can.
  static std::string FormatSize(int32_t twips);  // to half points; empty for a negative size

 private:
  int32_t size_ = 0;
};

// The boxes of dialogs, which add nothing to those of format bars.
class QMFontDialogNameCombo : public QMFontNameCombo {};
class QMFontDialogSizeCombo : public QMFontSizeCombo {};

}  // namespace vr
