// The Format Editor for a whole text object.
#pragma once
#include "designer/format/object_sheet.h"
#include "designer/format/text/font_pages.h"
#include "designer/format/text/paragraph_page.h"

namespace vr {

class RDTextObject;

// What the pages for fonts and paragraphs have changed, for the edited text or for another one.
ErrorCode ApplyTextChanges(RDTextObject&, const FormatSample& before, const FormatSample& now, bool& changed);

// Fonts and paragraphs change as a whole, but only in what the user has changed.
class VTextPropertySheet : public VObjectPropertySheet {
 public:
  VTextPropertySheet(CWnd* parent, RDTextObject&, FormatTab start = FormatTab::Common);

 protected:
  ErrorCode ApplyChanges(bool& changed) override;

 private:
  VTextFontPage font_;
  VParagraphFormatPage paragraph_;
};

}  // namespace vr
