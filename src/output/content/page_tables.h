// Reads what the objects of a page refer to by an index, and the lines of texts.
#pragma once
#include "output/content/page_records.h"
#include "output/content/page_text.h"

namespace vr {

// A report object as it is designed.
struct DesignOnPage {
  enum Kind : uint16_t {
    Field = 26,
    TextWithFields,
    Text,
    Grid = 38,
    Graphic,
    Chart,
    Blob,
    Subreport,
    Line,
    Box,
    Ole,
    Map = 78,
    GridHeading = 84,
  };
  uint16_t kind = 0;
  Rect rect, insets;
  std::string name, field;
  int32_t valueType = 0;              // of a Field: the FieldType of its values
  std::vector<ParagraphOnPage> text;  // of one without fields
};

struct ObjectFormatOnPage {
  bool opensAtPageBreak = false;
  int32_t alignment = 0;
  uint16_t rotation = 0;
};
struct GridLineOnPage {
  uint16_t style = 0;  // a VRLineStyle
  Color colour{};
};
struct IndentsOnPage {
  int32_t left = 0, right = 0, firstLine = 0;
};

class PageTables {
 public:
  PageTables(PageRecords& in, PageContent& page) : in_(in), page_(page) {}

  ErrorCode ReadRecord(uint16_t tag);  // Leaves those alone that it does not know.

  PageFonts fonts;
  std::vector<ObjectFormatOnPage> formats;
  std::vector<IndentsOnPage> indents;  // of the field formats
  std::vector<GridLineOnPage> gridLines;
  std::vector<std::string> sectionNames;
  std::vector<DesignOnPage> designs;             // of the report that was begun last
  std::vector<ParagraphOnPage>* text = nullptr;  // where lines belong; null: nowhere

 private:
  ErrorCode beginDesigns(uint16_t);
  ErrorCode readDesign(uint16_t tag);
  ErrorCode readFont(uint16_t);
  ErrorCode readObjectFormat(uint16_t);
  ErrorCode readBorder(uint16_t);
  ErrorCode readReportOptions(uint16_t);
  ErrorCode readGridLine(uint16_t);
  ErrorCode beginFieldFormat(uint16_t);
  ErrorCode readIndents(uint16_t);
  ErrorCode readGroup(uint16_t);
  ErrorCode readSectionName(uint16_t);
  ErrorCode readParagraph(uint16_t);
  ErrorCode readTabStop(uint16_t);
  ErrorCode readLine(uint16_t);
  ErrorCode readRun(uint16_t tag);
  ErrorCode endText(uint16_t);

  PageRecords& in_;
  PageContent& page_;
};

}  // namespace vr
