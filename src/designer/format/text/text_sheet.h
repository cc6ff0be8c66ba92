// The Format Editor for a whole text object.
#pragma once
#include "designer/format/object_sheet.h"
#include "designer/format/text/font_pages.h"
#include "designer/format/text/paragraph_page.h"

namespace vr {

class RDTextObject;

// What the pages for fonts and paragraphs have changed, for the edited text or for another one.
void AddTextChanges(const RDTextObject&, const FormatSample& before, const FormatSample& now,
                    FormatCommands&);

// Fonts and paragraphs change as a whole, but only in what the user has changed.
class VTextPropertySheet : public VObjectPropertySheet {
 public:
  VTextPropertySheet(CWnd* parent, RDTextObject&, FormatTab start = FormatTab::Common);

  void CollectChanges(FormatCommands&) const override;

 private:
  VTextFontPage font_;
  VParagraphFormatPage paragraph_;
};

}  // namespace vr
