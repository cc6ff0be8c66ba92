// Reads the records of page_content_stream.h. They follow each other, and do not nest: each marks where the
// next ones belong.
#include <map>
#include <tuple>

#include "framework/draw/scale.h"
#include "framework/files/memory_file.h"
#include "model/enums.h"
#include "output/content/page_tables.h"

namespace vr {
namespace {

constexpr size_t kLargestText = 64 << 20;  // bytes; a damaged page could repeat a long text endlessly
// A record with this number has no picture: readPictureObject then leaves the object's index at
// -1.
constexpr int32_t kNoPicture = 32767;
constexpr size_t kUsualObjects = 8;  // of a section; moving them is dear

// Tags that a function below tells apart; RecordKind lists all that are read.
constexpr uint16_t kPageStart = 1, kSubreportPageEnd = 12, kPlainText = 51, kValueInCell = 58,
                   kPlainTextInCell = 61, kSubreportInPlace = 66, kBox = 68;

// What the records of all objects begin with.
struct Common {
  // beginObject fills this anew for each object. The design is a pointer into a list of tables_
  // and is used only while the object's own record is read, but `continued` is still needed when
  // endLines places lines that came in later records.
  bool resumed = false, continued = false;
  const DesignOnPage* design = nullptr;
  ObjectFormatOnPage format;
};

// Turns the stream into a PageContent in one pass. Records of the page's tables go to tables_; the
// others act on a cursor made of sheet_, origin_ and object_: a section is added to the current
// sheet, an object to the last section of that sheet, and lines to the last object. Edges of
// subreport pages move the cursor into the object that holds the subreport and back to the main
// page. Pictures come last, so objects first keep a provisional key, which findPictures replaces
// at the end.
class PageReader {
 public:
  PageReader(std::string_view bytes, PageContent& page)
      : file_(std::string(bytes)), in_(&file_), page_(page), tables_(in_, page), sheet_(&page) {}

  ErrorCode Read() {
    // Even after a failure the keys of the pictures must be replaced. What was read stays with the
    // caller, who would otherwise take a key for an index into PageContent::pictures.
    const ErrorCode failure = readRecords();
    findPictures(page_);
    return failure;
  }

 private:
  ErrorCode readRecords() {
    uint16_t tag, version;
    uint32_t length;
    if (auto e = in_.ReadRecordHeader(tag, version, length)) return e;
    if (tag != kPageStart) return QMSetError(error::notSupported);
    do {
      if (auto e = readRecord(tag)) return e;
      // Some readers return before the end of their record, as readPartOfGrid does for a heading,
      // so the next header may only be read after this step.
      if (auto e = in_.EndReadRecord()) return e;
      if (auto e = in_.ReadRecordHeader(tag, version, length)) return e;
    } while (tag != 0);
    return 0;
  }

  struct RecordKind {
    uint16_t first, last;  // their tags
    ErrorCode (PageReader::*read)(uint16_t tag);
  };

  ErrorCode readRecord(uint16_t tag) {
    // Both ends of a range count, so {54, 56} covers 54, 55 and 56. A tag that stands in no range
    // goes to tables_, and so does the record that starts the page.
    static constexpr RecordKind kKinds[] = {
        {5, 5, &PageReader::beginSubreport},
        {9, 9, &PageReader::readGeometry},
        {11, 12, &PageReader::readEdgeOfSubreportPage},
        {46, 46, &PageReader::readSection},
        {48, 48, &PageReader::readValue},
        {49, 49, &PageReader::readLinesObject},
        {50, 50, &PageReader::endLines},
        {51, 51, &PageReader::readLinesObject},
        {52, 52, &PageReader::readGrid},
        {53, 53, &PageReader::endGrid},
        {54, 56, &PageReader::readPartOfGrid},
        {58, 58, &PageReader::readValue},
        {59, 59, &PageReader::readLinesObject},
        {60, 60, &PageReader::endLines},
        {61, 61, &PageReader::readLinesObject},
        {62, 64, &PageReader::readPictureObject},
        {66, 66, &PageReader::readSubreportObject},
        {67, 68, &PageReader::readShape},
        {69, 69, &PageReader::readPictureObject},
        {70, 70, &PageReader::beginPictures},
        {72, 72, &PageReader::readPicture},
        {79, 79, &PageReader::readPictureObject},
        {80, 80, &PageReader::readSubreportObject},
        {83, 83, &PageReader::readPlaceHolder},
        {85, 85, &PageReader::readPictureObject},
        {88, 88, &PageReader::readLineOfGrid},
    };
    for (const RecordKind& kind : kKinds)
      if (tag >= kind.first && tag <= kind.last) return (this->*kind.read)(tag);
    return tables_.ReadRecord(tag);
  }

  // Numbers in records may lie outside their table. Callers must expect null here and then keep
  // their defaults.
  template <class T>
  static const T* find(const std::vector<T>& list, size_t index) {
    return index < list.size() ? &list[index] : nullptr;
  }
  // Like find, but for numbers that stay in the result, where -1 means none.
  template <class T>
  static int32_t indexIn(const std::vector<T>& list, uint16_t index) {
    return index < list.size() ? index : -1;
  }

  // ---- Lines of text

  ErrorCode endLines(uint16_t) {
    // Plain texts got their lines from the design in readLinesObject, which left tables_.text
    // null, so they add nothing here. The same holds if a new section or the edge of a subreport
    // page has taken object_ away in between.
    const ErrorCode failure =
        tables_.text && object_ ? placeLines(ownText_, {0, UINT32_MAX}, 0) : ErrorCode{};
    tables_.text = nullptr;
    ownText_.clear();
    return failure;
  }

  struct Lines {
    uint32_t first, limit;
  };
  // Adds the chosen lines to object_, placed within frame_. Both must still be those of the object
  // that the text belongs to. Moving up by heightBefore lets a later part of a text begin at the
  // top of its own frame.
  ErrorCode placeLines(const std::vector<ParagraphOnPage>& text, Lines shown, int32_t heightBefore) {
    uint32_t number = 0;
    for (const ParagraphOnPage& paragraph : text)
      for (const LineOnPage& line : paragraph.lines) {
        // The number must grow for skipped lines too, since the limits count all lines of the
        // text.
        if (const uint32_t index = number++; index < shown.first || index >= shown.limit) continue;
        const bool first = &line == &paragraph.lines.front(), last = &line == &paragraph.lines.back();
        // If the object goes on after a page break, the last line that came with it is not the end
        // of its paragraph, and must not be laid out as one. This concerns only lines read with
        // the object; the design's text has all its lines, so there the last one is the true end.
        const bool cutBelow = common_.continued && &text == &ownText_ && &paragraph == &text.back();
        PageLine placed = placeLine(paragraph, size_t(&line - paragraph.lines.data()),
                                    {first, last && !cutBelow}, frame_, tables_.fonts);
        // Subtracts in 64 bits, as the difference of two damaged lengths could overflow 32.
        placed.baseline = placeOnPage(int64_t(placed.baseline) - heightBefore);
        // The structures count as well as the characters, so that endless empty lines reach the
        // limit too.
        textSize_ += sizeof placed;
        for (const PageText& one : placed.texts) textSize_ += one.text.size() + sizeof one;
        if (textSize_ > kLargestText) return QMSetError(error::notSupported);
        object_->lines.push_back(std::move(placed));
      }
    return 0;
  }

  // ---- The page

  ErrorCode readGeometry(uint16_t) {
    enum : uint8_t { IsLast = 1, LastIsKnown = 2 };
    int32_t height = 0, number = 0, pagesSoFar = 0;
    uint8_t flags = 0;
    uint16_t subreports = 0;
    if (auto e = in_.Read(page_.width, height, page_.leftMargin, page_.topMargin, page_.rightMargin,
                          page_.bottomMargin, number, pagesSoFar, flags, subreports, page_.printable))
      return e;
    page_.number = uint32_t(number);
    page_.pagesSoFar = uint32_t(pagesSoFar);
    page_.isLast = flags & IsLast;
    page_.lastIsKnown = flags & LastIsKnown;
    return 0;
  }

  // Only a box has the byte that tells which edges are on this page; a line keeps both. A missing
  // bit opens that side: with edges = 1 the box has its top and is open at the bottom.
  ErrorCode readShape(uint16_t tag) {
    enum : uint8_t { TopEdge = 1, BottomEdge = 2 };
    const bool isBox = tag == kBox;
    Point start, end;
    uint16_t design = 0, format = 0, border = 0;
    uint8_t edges = TopEdge | BottomEdge;
    if (auto e = in_.Read(start, end, design, format, border)) return e;
    if (isBox)
      if (auto e = in_.Read(edges)) return e;
    (isBox ? sheet_->boxes : sheet_->lines)
        .push_back({movedOnPage({start.x, start.y, end.x, end.y}, origin_), indexIn(page_.borders, border),
                    !(edges & TopEdge), !(edges & BottomEdge)});
    return 0;
  }

  ErrorCode readSection(uint16_t) {
    // The highest bit of the kind is a flag of its own: 0x90 is a page header (0x10) that
    // underlays what follows. The number of a group is in the record only for headers and footers
    // of groups, and has to be read before the name.
    constexpr uint8_t kUnderlays = 0x80, kOfGroup = PageSection::GroupHeader | PageSection::GroupFooter;
    PageSection section;
    Point at;
    Size size;
    uint8_t kind = 0;
    uint16_t group = 0, name = 0;
    if (auto e = in_.Read(at, size, section.background, kind)) return e;
    if (kind & kOfGroup) {
      if (auto e = in_.Read(group)) return e;
      section.group = indexIn(page_.groups, group);
    }
    if (auto e = in_.Read(name)) return e;
    section.kind = PageSection::Kind(kind & ~kUnderlays);
    section.underlaysFollowing = kind & kUnderlays;
    // Sections of subreports stay without a name, as only those of the main page are looked up.
    if (const std::string* found = sheet_ == &page_ ? find(tables_.sectionNames, name) : nullptr)
      section.name = *found;
    section.rect = movedOnPage(rectOnPage(at, size), origin_);
    sheet_->sections.push_back(std::move(section));
    // Lines that arrive before the next object must not go to one of the section before.
    object_ = nullptr;
    return 0;
  }
  // ---- The objects

  // Makes the object that the record describes. Null if no section was begun.
  ErrorCode beginObject(PageObject::Kind kind) {
    // The place comes from the design unless the record has bounds of its own, and counts from the
    // section's corner. object_ points into the section's list, so it holds only until another
    // object is added there; whoever adds one has to set it anew or to null.
    enum : uint8_t { Resumed = 1, Continued = 2, OwnBounds = 4, Shown = 8 };
    object_ = nullptr;
    common_ = {};
    uint8_t flags = 0;
    uint16_t format = 0, border = 0, design = 0;
    if (auto e = in_.Read(flags, format, border, design)) return e;
    common_.design = find(tables_.designs, design);
    common_.resumed = flags & Resumed;
    common_.continued = flags & Continued;
    if (const ObjectFormatOnPage* found = find(tables_.formats, format)) common_.format = *found;
    Rect rect = common_.design ? common_.design->rect : Rect{};
    if (flags & OwnBounds) {
      Point place;
      Size size;
      if (auto e = in_.Read(place, size)) return e;
      rect = rectOnPage(place, size);
    }
    if (sheet_->sections.empty()) return QMSetError(error::notSupported);

    PageSection& section = sheet_->sections.back();
    if (section.objects.empty()) section.objects.reserve(kUsualObjects);
    object_ = &section.objects.emplace_back();
    object_->kind = kind;
    object_->rect = movedOnPage(rect, {section.rect.left, section.rect.top});
    object_->shown = flags & Shown;
    object_->border = indexIn(page_.borders, border);
    // A border is open only where the object is really cut, and only if its format asks for that.
    object_->openTop = common_.resumed && common_.format.opensAtPageBreak;
    object_->openBottom = common_.continued && common_.format.opensAtPageBreak;
    if (common_.design) {
      object_->name = common_.design->name;
      object_->field = common_.design->field;
    }
    object_->textBox = common_.design ? withoutInsets(object_->rect, common_.design->insets) : object_->rect;
    // Any other angle, 180 included, is treated as not turned.
    object_->rotation = common_.format.rotation == 90 || common_.format.rotation == 270
                            ? common_.format.rotation
                            : uint16_t(0);
    // Text is laid out as if it were upright. For 90 or 270 degrees the box is therefore turned
    // back first, and the lines stay in these coordinates.
    frame_ = object_->textBox;
    if (object_->rotation) {
      QMRotation rotation;
      rotation.Set(frame_, object_->rotation);
      frame_ = rotation.UnrotateRect(frame_);
    }
    return 0;
  }

  // In a cell of a grid its row and its column follow.
  static constexpr bool isInCell(uint16_t tag) { return tag >= kValueInCell; }
  // The row and the column are not kept, but must be read, as the tool tip and the link stand
  // behind them.
  ErrorCode skipCellPlace(uint16_t tag) {
    uint16_t row = 0, column = 0;
    return isInCell(tag) ? in_.Read(row, column) : ErrorCode{};
  }

  // The order of the reads is that of the record. The texts around a number are there only if the
  // flag says so, and the cell's place comes between the lines and the tool tip.
  ErrorCode readValue(uint16_t tag) {
    enum : uint8_t { LeadingInside = 1, TrailingInside = 2, Number = 4, NeverClipped = 16 };
    if (auto e = beginObject(PageObject::Kind::Field)) return e;
    ValueOnPage value{
        .alignment = common_.format.alignment, .resumed = common_.resumed, .goesOn = common_.continued};
    uint16_t format = 0, lines = 0;
    uint8_t flags = 0;
    if (auto e = in_.Read(format, value.font)) return e;
    if (auto e = in_.ReadWord(lines)) return e;
    if (auto e = in_.Read(flags)) return e;
    value.isNumber = flags & Number;
    value.leadingFixedInside = flags & LeadingInside;
    value.trailingFixedInside = flags & TrailingInside;
    value.neverClipped = flags & NeverClipped;
    std::string none;  // for two texts that are always empty
    if (value.isNumber)
      if (auto e = in_.Read(value.leading.shown, value.leading.longest, value.trailing.shown,
                            value.trailing.longest, value.leadingFixed.shown, value.leadingFixed.longest,
                            value.trailingFixed.shown, value.trailingFixed.longest, none, none))
        return e;
    for (; lines; --lines)
      if (auto e = in_.Read(value.lines.emplace_back())) return e;
    if (auto e = skipCellPlace(tag)) return e;
    if (auto e = in_.Read(object_->toolTip, object_->link)) return e;

    constexpr int32_t kString = 11, kTransientMemo = 12, kLastMemo = 13;
    const int32_t type = common_.design ? common_.design->valueType : 0;
    // The type is that of the design. Without one it is 0, and the value is not taken for a text.
    value.isText = type >= kString && type <= kLastMemo;
    value.isTransientMemo = type == kTransientMemo;
    if (const IndentsOnPage* indents = find(tables_.indents, format)) {
      value.leftIndent = indents->left;
      value.rightIndent = indents->right;
      value.firstLineIndent = indents->firstLine;
    }
    object_->lines = placeValue(value, frame_, tables_.fonts);
    return 0;
  }

  // The lines of a text without fields stand with its design. All others follow the record.
  ErrorCode readLinesObject(uint16_t tag) {
    if (auto e = beginObject(PageObject::Kind::Text)) return e;
    uint16_t first = 0, limit = 0;
    int32_t heightBefore = 0;
    if (auto e = in_.Read(first, limit)) return e;
    if (auto e = skipCellPlace(tag)) return e;
    if (auto e = in_.Read(object_->toolTip, object_->link, heightBefore)) return e;
    // A field can also come as lines of text; the design tells it from a text object.
    if (common_.design && common_.design->kind == DesignOnPage::Field)
      object_->kind = PageObject::Kind::Field;
    const bool isPlain = tag == kPlainText || tag == kPlainTextInCell;
    // The record counts its first and its last line from 1. A 0 cuts nothing there.
    if (isPlain && common_.design)
      if (auto e = placeLines(common_.design->text,
                              {first ? first - 1u : 0u, limit ? uint32_t(limit) : UINT32_MAX}, heightBefore))
        return e;
    ownText_.clear();
    // Until endLines, the paragraphs of the records that follow are collected here. They must
    // start from an empty list, or those of an object whose end never came would be added to this
    // one.
    tables_.text = isPlain ? nullptr : &ownText_;
    return 0;
  }

  // The texts in the heading of a grid follow as objects of their own.
  ErrorCode readPictureObject(uint16_t tag) {
    // Chart is 63 by following Graphic. The tags 64 and 69 have no name here and become plain
    // pictures. A graphic and the heading of a grid have no number of a picture in their records,
    // so none may be read.
    enum : uint16_t { Graphic = 62, Chart, Map = 79, GridHeading = 85 };
    const bool hasPicture = tag != Graphic && tag != GridHeading;
    if (auto e = beginObject(!hasPicture    ? PageObject::Kind::Graphic
                             : tag == Chart ? PageObject::Kind::Chart
                             : tag == Map   ? PageObject::Kind::Map
                                            : PageObject::Kind::Picture))
      return e;
    uint16_t picture = kNoPicture;
    if (hasPicture)
      if (auto e = in_.Read(picture)) return e;
    // The pictures come last. Until then it is known by its report and its number there.
    if (picture != kNoPicture) object_->picture = int32_t(report_) << 16 | picture;
    return in_.Read(object_->toolTip, object_->link);
  }

  ErrorCode readPlaceHolder(uint16_t) {
    // Adding an object below may move the others of the section, which would leave object_
    // dangling.
    object_ = nullptr;
    if (sheet_->sections.empty()) return QMSetError(error::notSupported);
    PageSection& section = sheet_->sections.back();
    PageObject& object = section.objects.emplace_back();
    object.kind = PageObject::Kind::PlaceHolder;
    Point place;
    Size size;
    if (auto e = in_.Read(place, size, object.toolTip)) return e;
    object.rect = object.textBox =
        movedOnPage(rectOnPage(place, size), {section.rect.left, section.rect.top});
    return 0;
  }

  // ---- Grids. Their backgrounds become shapes below all objects, their lines shapes above.

  void addShape(std::vector<DrawnShape>& shapes, const Rect& inSection, const PageBorder& look) {
    // Equal looks share one border. The key holds just the four members that grids set; a caller
    // that sets another one must add it to the key, or different looks would become one. New
    // borders go to the end, so that indices already given stay valid.
    const Rect& section = sheet_->sections.back().rect;
    const auto [known, isNew] = looks_.try_emplace({look.bottom, look.right, look.colour, look.background},
                                                   int32_t(page_.borders.size()));
    if (isNew) page_.borders.push_back(look);
    shapes.push_back({movedOnPage(inSection, {section.left, section.top}), known->second});
  }

  ErrorCode readGrid(uint16_t) {
    if (auto e = beginObject(PageObject::Kind::Graphic)) return e;
    Point place;
    Size size;
    if (auto e = in_.Read(object_->toolTip, object_->link, place, size)) return e;
    const Rect& section = sheet_->sections.back().rect;
    object_->rect = object_->textBox = movedOnPage(rectOnPage(place, size), {section.left, section.top});
    // The frame of the grid moves from the object to a box. The object must lose its border, or it
    // would be drawn again over the grid's content.
    sheet_->boxes.push_back(
        {object_->rect, std::exchange(object_->border, -1), object_->openTop, object_->openBottom});
    return 0;
  }

  ErrorCode readPartOfGrid(uint16_t tag) {
    constexpr uint16_t kHeading = 56;
    Point place;
    Size size;
    PageBorder look;
    uint16_t line = 0;
    uint8_t isGrandTotal = 0;
    if (auto e = in_.Read(place, size, look.background)) return e;
    if (sheet_->sections.empty()) return QMSetError(error::notSupported);
    if (look.background != kTransparent) addShape(sheet_->boxes, rectOnPage(place, size), look);
    // Below this line a shape was surely added, so that boxes.back() is the one of this part. A
    // heading has no more to read.
    if (tag == kHeading || look.background == kTransparent) return 0;
    if (auto e = in_.Read(line, isGrandTotal)) return e;
    if (isGrandTotal) grandTotals_.push_back(sheet_->boxes.back());
    return 0;
  }

  // The colours of the grand totals lie over those of the groups.
  ErrorCode endGrid(uint16_t) {
    // These are copies that go behind the boxes of the grid's other parts, and so are painted
    // last. The exchange leaves the list empty for the next grid.
    std::ranges::move(std::exchange(grandTotals_, {}), std::back_inserter(sheet_->boxes));
    return 0;
  }

  // A line with an extent both ways, as from (100, 50) to (120, 400), becomes a filled area. One
  // from (100, 50) to (100, 400) has a height only and is drawn as a right border; one from (100,
  // 50) to (900, 50) as a bottom border.
  ErrorCode readLineOfGrid(uint16_t) {
    Point begin, end;
    uint16_t format = 0;
    if (auto e = in_.Read(begin, end, format)) return e;
    if (sheet_->sections.empty()) return QMSetError(error::notSupported);
    const GridLineOnPage* line = find(tables_.gridLines, format);
    if (!line) return 0;
    const Rect rect{begin.x, begin.y, end.x, end.y};
    PageBorder look;
    if (!rect.empty()) {
      look.background = line->colour;
    } else {  // It has no width.
      look.colour = line->colour;
      (rect.height() ? look.right : look.bottom) = line->style;
    }
    addShape(sheet_->gridLines, rect, look);
    return 0;
  }

  // ---- Subreports. Their pages come in the order in which the objects on the main page count them.

  ErrorCode readSubreportObject(uint16_t tag) {
    const bool inPlace = tag == kSubreportInPlace;
    if (auto e = beginObject(inPlace ? PageObject::Kind::Subreport : PageObject::Kind::LinkToSubreport))
      return e;
    // A format without an alignment gives a centred caption. Only a link gets the caption as
    // lines; a subreport in place reads the font just to get past it.
    ValueOnPage caption{.alignment = common_.format.alignment ? common_.format.alignment : vrHorCenterAlign,
                        .isText = true};
    uint16_t place = 0;
    if (auto e = in_.Read(caption.font)) return e;
    if (inPlace) {
      if (auto e = in_.Read(place, object_->toolTip, object_->link, object_->titleOfTab)) return e;
      // Keeps indices, not a pointer, as both lists can still grow and move their elements.
      // Objects inside subreports are not recorded, so their pages find no holder later.
      if (sheet_ == &page_)
        holders_[place] = {page_.sections.size() - 1, page_.sections.back().objects.size() - 1};
      return 0;
    }
    std::string text;
    if (auto e = in_.Read(text, object_->titleOfTab, object_->toolTip, object_->link)) return e;
    caption.lines =
        breakIntoLines(text, caption.font, placeOnPage(int64_t(frame_.right) - frame_.left), tables_.fonts);
    object_->lines = placeValue(caption, frame_, tables_.fonts);
    return 0;
  }

  ErrorCode beginSubreport(uint16_t) {
    // If the first subreport has two pages here, it gets report 1 and group 1. The next one then
    // begins with pagesOfSubreports_ at 2, and gets report 2 and group 3.
    ++report_;
    // The subreport's pictures will be grouped under its first subreport object, counted from 1.
    reportOfPictures_[uint16_t(pagesOfSubreports_ + 1)] = report_;
    return 0;
  }

  ErrorCode readEdgeOfSubreportPage(uint16_t tag) {
    object_ = nullptr;
    sheet_ = &page_;
    origin_ = {};
    if (tag == kSubreportPageEnd) return 0;
    // The count must grow even for a page without a holder, or all later pages would go to the
    // wrong objects.
    const auto holder = holders_.find(pagesOfSubreports_++);
    if (holder == holders_.end()) {  // It belongs to an object within another subreport, which is not shown.
      // Its records still need a sheet to go to. This one is emptied for each such page and never
      // reaches the result.
      unused_ = {};
      sheet_ = &unused_;
      return 0;
    }
    PageObject& object = page_.sections[holder->second.section].objects[holder->second.object];
    // Places in a subreport count from the corner of the text box of its holder, so sections and
    // shapes are moved by it. The main page does not grow meanwhile, which keeps the pointer to
    // the inner sheet valid.
    origin_ = {object.textBox.left, object.textBox.top};
    object.subreport.resize(1);
    sheet_ = object.subreport.data();
    return 0;
  }

  // ---- Pictures

  ErrorCode beginPictures(uint16_t) {
    uint16_t group = 0;
    if (auto e = in_.Read(group)) return e;
    const auto found = reportOfPictures_.find(group);
    // From here on report_ no longer counts: it names the owner of the pictures that follow. A
    // group that no subreport has belongs to the main report.
    report_ = found == reportOfPictures_.end() ? uint16_t(0) : found->second;
    return 0;
  }

  ErrorCode readPicture(uint16_t) {
    uint16_t index = 0;
    if (auto e = in_.Read(index)) return e;
    std::string dib(in_.BytesLeftInRecord(), 0);
    if (auto e = in_.ReadBytes(dib.data(), dib.size())) return e;
    // The same key as in readPictureObject: picture 5 of report 2 is 2 * 65536 + 5 = 131077. If a
    // key comes twice, the later picture is shown.
    pictures_[int32_t(report_) << 16 | index] = int32_t(page_.pictures.size());
    page_.pictures.push_back(makeBlock(dib));
    return 0;
  }

  // Goes down into subreports too. An object whose picture never came ends with -1. It may run
  // only once, since it overwrites the keys with indices.
  void findPictures(PageSheet& sheet) const {
    for (PageSection& section : sheet.sections)
      for (PageObject& object : section.objects) {
        const auto found = pictures_.find(object.picture);
        object.picture = found == pictures_.end() ? -1 : found->second;
        for (PageSheet& inner : object.subreport) findPictures(inner);
      }
  }

  // The order of these members matters: in_ reads from file_, and tables_ is built with in_.
  QMMemFile file_;
  PageRecords in_;
  PageContent& page_;
  PageTables tables_;

  // ---- Of the report whose records are read
  uint16_t report_ = 0;  // its number; 0 is the main report
  // Points to the page itself, to a sheet inside one of its objects, or to unused_.
  PageSheet* sheet_;
  PageSheet unused_;
  Point origin_;  // of the sheet

  // ---- Of the object that was read last
  PageObject* object_ = nullptr;
  Common common_;
  Rect frame_;  // where its text stands before it is turned
  std::vector<ParagraphOnPage> ownText_;
  // For the whole page; it is not set back between objects.
  size_t textSize_ = 0;

  struct Holder {
    size_t section, object;
  };
  std::map<uint16_t, Holder> holders_;  // of subreports, by their place in the order of pages
  uint16_t pagesOfSubreports_ = 0;
  std::map<uint16_t, uint16_t> reportOfPictures_;  // by the group's number
  std::map<int32_t, int32_t> pictures_;
  std::map<std::tuple<int32_t, int32_t, Color, Color>, int32_t> looks_;  // of grids, in PageContent::borders
  std::vector<DrawnShape> grandTotals_;                                  // of the grid that is read
};

}  // namespace

// Emptied first, so that after a failure the page holds nothing of an earlier one. The reader
// points into the page, and is gone before the caller can change it.
ErrorCode readPage(std::string_view bytes, PageContent& page) {
  page = {};
  return guarded([&] { return PageReader(bytes, page).Read(); });
}

}  // namespace vr
