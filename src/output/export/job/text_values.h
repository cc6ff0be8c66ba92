// Field values and text objects as texts: plain, as paragraphs, or broken into lines.
#pragma once
#include "output/export/layout/export_layout.h"
#include "report/text/text_object.h"

namespace vr {

struct RDStringFieldFormatInstance;

// Gives the text without the marks of RTF or HTML, if the format says that the value is of that kind.
ErrorCode plainTextOf(std::string_view value, const RDStringFieldFormatInstance&, RDReportObject& shownIn,
                      std::string& text);

// What an export library is lent of one text at a time.
class LentText {
 public:
  // The value of a field, as paragraphs in the given look.
  ErrorCode DescribeValue(std::string_view value, const RDStringFieldFormatInstance&,
                          const RDFontColourInstance&, RDReportObject& shownIn, const ExportTextInfo*&);
  // Breaks the paragraphs of a text object for its width.
  ErrorCode DescribeLines(const RDTextObject&, RDParagraphArray&, const ExportTextLayout*&);

 private:
  std::unique_ptr<RDTextObject> text_;
  ExportLayout layout_;
  RecordArena arena_;
};

}  // namespace vr
