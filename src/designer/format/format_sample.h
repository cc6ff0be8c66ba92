// What the format dialogs edit: copies of an object's formats, and what else of the object they must know. A
// copy of a sample has duplicates of all formulas, so a backup is a copy, and Cancel an assignment.
#pragma once
#include <optional>
#include <string>

#include "dialogs/common-format.h"
#include "platform/window/window.h"
#include "report/formats/border.h"
#include "report/formats/field_format.h"
#include "report/formats/font_colour.h"
#include "report/objects/object_format.h"
#include "report/text/paragraph.h"

namespace vr {

class RDFieldElement;

struct FormatSample {
  RDReportObjectFormat object;
  RDAdornmentType border;
  RDFontColour fontColour;
  std::optional<RDFieldFormat>
      field;  // Only fields have one. It keeps its place when another sample is assigned.

  FieldType valueType = FieldType::Unknown;
  uint32_t length = 0;  // of the field's values
  std::string text;     // what an object without a field format shows in its place
  bool isTextObject = false, isSubreport = false, isBlobField = false, isGrid = false;
  bool mayGrow = true;  // whether Can Grow can apply to an object of this kind

  // Of a text, as its first paragraph and its first character have them; of a field, from its format.
  ParagraphFormat paragraph;
  int32_t characterSpacing = 0;  // twips

  // Options of text objects. A field has the same ones in its format.
  bool suppressIfDuplicated = false, suppressEmbeddedFieldBlankLines = false;
  uint16_t maxNumberOfLines = 0;  // 0: no limit

  // What the user has chosen, also where this object had it already: the rest of its text and the other
  // selected objects may differ.
  struct Chosen {
    // The words have a bit for each attribute of the format that they are named after; `amount` is for
    // numbers and currencies. The indents and the most lines of a text object stand in `string`.
    uint32_t object = 0, border = 0, common = 0, amount = 0, boolean = 0, date = 0, time = 0, dateTime = 0,
             string = 0;
    uint32_t font = 0;  // CFM_
    bool textColour = false, characterSpacing = false, lineSpacing = false;
    bool accounting = false, zeroText = false;  // the accounting format, and what is shown for zero
    bool valueStyle = false;                    // a ready-made one
    bool operator==(const Chosen&) const = default;

    template <class A>
    static bool has(uint32_t attributes, A attribute) {
      return attributes >> int(attribute) & 1;
    }
  };
  Chosen chosen;
};

// Objects without a font of their own get that of new fields, for their sample.
FormatSample MakeObjectSample(const RDReportObject&);
FormatSample MakeFieldElementSample(const RDFieldElement&);

constexpr int32_t kPaperMargin = 140;  // twips of paper around what a sample shows

// Draws on paper what the object would look like. Formulas have no say.
void PaintFormatSample(const FormatSample&, CDC&, Rect room);

// The control that shows a sample. It takes the place of the control "sample" of its page.
class FormatSampleView : public CWnd {
 public:
  static constexpr uint16_t kPlace = commonPage::kSample;  // all pages have the same
  void Open(CDialog& page, const FormatSample&);           // The sample must outlive the window.

 protected:
  void OnPaint(CDC&) override;

 private:
  const FormatSample* sample_ = nullptr;
};

}  // namespace vr
