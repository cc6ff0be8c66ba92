#include "report/definition/column_arranger.h"

#include <algorithm>
#include <map>
#include <sstream>

#include "framework/draw/logical_font.h"
#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/commands/formats/new_field_object.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_definition.h"
#include "report/fields/sample_length.h"
#include "report/objects/drawing_object.h"
#include "report/objects/guideline.h"
#include "report/objects/object_format.h"
#include "report/text/paragraph_array.h"
#include "report/text/text_object.h"
#include "values/format.h"
#include "values/long_value.h"

namespace vr {
namespace {

// Lengths are twips.
constexpr int32_t kColumnGap = 120, kHalfGap = kColumnGap / 2;
constexpr int32_t kWidthOfCharacter = 100, kLongestValue = 41;
constexpr int32_t kNarrowText = 600, kReadableText = 1200;  // the least width for texts, and a good one
constexpr int32_t kFewLetters = 300;                        // of a text without a heading
constexpr int32_t kTightText = 1000;  // Numbers give digits that few of them have only to narrower texts.
constexpr double kWidenedPart = 0.8;  // of the page's width

// The field's users may have noted in it how many characters it shows. The length of a number or a moment
// counts its bytes in memory, of which each is taken for two digits.
int32_t charactersOf(const RDFieldDefinition& field) {
  if (field.flagWord) return field.flagWord;
  const FieldType type = field.GetValueType();
  const auto length = int32_t(sampleLengthOf(field));
  return std::min(field.IsNumeric() || IsMomentType(type) ? 2 * length : length, kLongestValue);
}

// Answers 0 for what is neither a text nor a field.
int32_t widthOfContent(const RDReportObject& object) {
  if (const auto* text = dynamic_cast<const RDTextObject*>(&object))
    return text->GetCharacterCount() * kWidthOfCharacter;
  const RDFieldDefinition* field = object.IsFieldObject() ? object.GetFieldDefinition() : nullptr;
  const LogicalFont* font = object.GetFont();
  if (!field || !font) return 0;
  const FontMetrics& metrics = font->GetMetrics();
  return charactersOf(*field) * (metrics.aveCharWidth > 0 ? metrics.aveCharWidth : metrics.maxCharWidth);
}

// Whether it shows a number, a date, a time, or yes or no. Unlike a text, none of them goes on in a second
// line.
bool holdsNumber(const RDReportObject& object) {
  return object.IsFieldObject() && !object.IsBlobFieldObject() && !showsText(object);
}

bool isTotal(const RDReportObject& object) {
  const RDFieldDefinition* field = object.IsFieldObject() ? object.GetFieldDefinition() : nullptr;
  return field && field->IsSummaryField() && field->IsNumeric();
}

// What it needs at least: whole words, all digits of a number or a date, and "False". The texts of records go
// on below, but only where some of their letters have room side by side.
int32_t leastWidthOf(const RDReportObject& object) {
  const LogicalFont* font = object.GetFont();
  if (!font || object.GetContentRect().empty()) return 0;
  if (isTurned((*object.GetObjectFormat())->rotation)) return font->GetMetrics().height;
  if (const auto* text = dynamic_cast<const RDTextObject*>(&object)) {
    std::istringstream words(text->GetText());
    int32_t longest = 0;
    for (std::string word; words >> word;) longest = std::max(longest, font->GetAdvances().width(word));
    return longest;
  }
  if (!holdsNumber(object)) return std::min(object.GetWidth(), kFewLetters);
  Size longest;
  if (measureSample(sampleOf(*object.GetFieldDefinition()), *font, *object.GetObjectFormat()->values(),
                    *object.GetFieldFormat()->values(), longest))
    return 0;
  const int32_t sample = object.GetNaturalSize().value_or(Size{}).cx;
  return std::min(std::max(sample, longest.cx), object.GetWidth());
}

// A number that has no room for its digits says so. Those of a total are likely to be many.
int32_t usualWidthOf(const RDReportObject& object, int32_t least) {
  constexpr double kUsual = -555'555.55 * kNumberScale;
  const RDFieldDefinition& field = *object.GetFieldDefinition();
  const RDFieldFormatInstance& format = *object.GetFieldFormat()->values();
  const bool isCurrency = field.GetValueType() == FieldType::Currency;
  if (!field.IsNumeric() || (isCurrency ? format.currency : format.number)->allowFieldClipping) return least;
  if (field.IsSummaryField())
    return std::min(FLValue::WidthOfLongValue(field.GetValueType(), format, object.GetFont()->GetAdvances()),
                    least);
  FLValueFormat text;
  if (FLValue::FormatPlain(text, isCurrency ? FieldType::Currency : FieldType::Number, &kUsual, format))
    return least;
  return std::min(object.GetFont()->GetAdvances().width(text.GetKeyText()), least);
}

bool beginsAtTheLeft(const RDReportObject& object) {
  const auto* text = dynamic_cast<const RDTextObject*>(&object);
  const int32_t alignment = text ? text->GetHorAlignment() : (*object.GetObjectFormat())->horAlignment;
  return showsText(object) &&
         (alignment == vrDefaultAlign || alignment == vrLeftAlign || alignment == vrJustified);
}

// Whether a text ends at the right, as the heading of numbers does, which stands above their last digits.
bool endsAtTheRight(const RDReportObject& object) {
  const auto* text = dynamic_cast<const RDTextObject*>(&object);
  return text && text->GetHorAlignment() == vrRightAlign;
}

bool isSingleField(const std::vector<RDReportObject*>& row) {
  return row.size() == 1 && !row[0]->IsTextObject();
}

template <class Use>
void forEachRow(const RDSection& section, Use use) {
  for (int32_t i = 0; i < section.GetGuidelineCount(); ++i) {
    const RDGuideline& row = *section.GetGuideline(i);
    if (const std::vector<RDReportObject*> objects = row.GetObjects(); !objects.empty()) use(row, objects);
  }
}

}  // namespace

bool showsText(const RDReportObject& object) {
  const RDFieldDefinition* field = object.IsFieldObject() ? object.GetFieldDefinition() : nullptr;
  return object.IsTextObject() || (field && IsStringOrMemoType(field->GetValueType()));
}

ColumnArranger::ColumnArranger(RDReportDocument& document) : report_(*document.GetReportDefinition()) {}

bool ColumnArranger::findColumns() {
  const auto& details = report_.GetDetailArea()->GetHeaderArea().GetSections();
  collectObjects();
  if (!densest_ || details.IsEmpty()) return false;
  std::vector<RDDrawingObject*> drawings;
  CollectLines(report_, drawings);
  CollectBoxes(report_, drawings);
  collectEnds(drawings);
  assignToColumns();
  return true;
}

int32_t ColumnArranger::availableWidth() const {
  const auto& details = report_.GetDetailArea()->GetHeaderArea().GetSections();
  return details[details.GetSize() - 1]->GetWidth() - kColumnGap;
}

bool ColumnArranger::IsCrowded() {
  if (!findColumns()) return false;
  for (Column& column : columns_) column.measure();
  const int64_t room = availableWidth() - int64_t(columns_.size()) * kColumnGap;
  const auto [lack, spare] = askNumbers(room, kReadableText);
  return lack > spare;
}

bool ColumnArranger::Run(const ArrangeOptions& options) {
  if (!findColumns()) return false;
  const int32_t available = availableWidth();
  if (!setWidths(available)) return true;  // There is no room for columns: all stays where it is.
  placeColumns(available, options.columnPlacement);
  spreadTotals();
  spreadTexts();
  if (const RDAreaPair* page = report_.GetPageAreaPair()) {
    const auto &headers = page->GetHeaderArea().GetSections(), &footers = page->GetFooterArea().GetSections();
    if (!headers.IsEmpty()) alignSingleObjects(*headers[headers.GetSize() - 1], options.pageHeaderAlignment);
    if (!footers.IsEmpty()) alignSingleObjects(*footers[0], options.pageFooterAlignment);
  }
  moveObjects();
  addGuidelines();
  return true;
}

void ColumnArranger::collectObjects() {
  struct Fullest {
    void offer(const RDGuideline& other, size_t count) {
      if (count > most) *this = {&other, count};
    }
    const RDGuideline* row = nullptr;
    size_t most = 0;
  } records, totals;
  for (const RDSection* section : report_.GetSections()) {
    const AreaKind kind = section->GetAreaKind();
    if (kind == AreaKind::Report && section->IsHeader()) continue;
    forEachRow(*section, [&](const RDGuideline& row, const std::vector<RDReportObject*>& objects) {
      if (kind == AreaKind::Page && isSingleField(objects)) return;
      if (kind != AreaKind::Page) (kind == AreaKind::Report ? totals : records).offer(row, objects.size());
      for (RDReportObject* object : objects) {
        const int32_t left = object->GetPosition().x, width = object->GetWidth();
        items_.push_back({object, &row, End::None, left, width, left, width});
      }
    });
  }
  densest_ = records.row && totals.most > records.most ? totals.row : records.row;
}

void ColumnArranger::collectEnds(const std::vector<RDDrawingObject*>& drawings) {
  for (RDDrawingObject* drawing : drawings) {
    const int32_t start = drawing->GetPosition().x, finish = drawing->endPoint.x;
    items_.push_back({drawing, nullptr, End::Start, start, 0, start, 0});
    items_.push_back({drawing, nullptr, End::Finish, finish, 0, finish, 0});
  }
}

// Two objects of one line never share a column.
bool ColumnArranger::Column::accepts(const Item& item) const {
  return !item.row || std::ranges::none_of(items, [&](const Item* other) { return other->row == item.row; });
}

// A total that stands below what it adds up stays there. A label or the group's name gives way.
bool ColumnArranger::isBelowItsField(const Item& total) const {
  const auto fieldOf = [](const Item& item) {
    const FLField* field = item.object->GetFieldDefinition();
    while (field && field->IsSummaryField()) field = field->GetSummarizedField();
    return field;
  };
  const RDFieldDefinition* shown = total.object->GetFieldDefinition();
  if (!shown || !shown->IsSummaryField()) return false;
  const Item* nearest = nullptr;
  for (const Item& item : items_)
    if (item.row == densest_ &&
        (!nearest || std::abs(item.centre() - total.centre()) < std::abs(nearest->centre() - total.centre())))
      nearest = &item;
  return nearest && fieldOf(*nearest) == fieldOf(total);
}

void ColumnArranger::assignToColumns() {
  // Of objects with the same centre, the last comes first, and chooses its column first.
  std::ranges::reverse(items_);
  std::ranges::stable_sort(items_, {}, &Item::centre);
  for (const Item& item : items_)
    if (item.row == densest_) columns_.push_back({item.centre(), item.width});

  for (Item& item : items_) item.keepsColumn = isBelowItsField(item);
  std::ranges::stable_sort(items_, std::ranges::greater(), &Item::keepsColumn);
  for (Item& item : items_) {
    // A long text belongs where it begins.
    item.spans = item.row && item.row != densest_ && beginsAtTheLeft(*item.object) &&
                 std::ranges::count_if(columns_, [&](const Column& column) {
                   return column.centre >= item.left && column.centre <= item.left + item.width;
                 }) > 1;
    Column* nearest = nullptr;
    const auto distance = [&](const Column& column) {
      return item.spans ? std::abs(column.centre - column.width / 2 - item.left)
                        : std::abs(column.centre - item.centre());
    };
    for (Column& column : columns_)
      if (column.accepts(item) && (!nearest || distance(column) < distance(*nearest))) nearest = &column;
    if (nearest) nearest->items.push_back(&item);
  }
  keepOrderInRows();
}

// Where all columns lie on one side of a line's objects, the first of them has taken the nearest, and the
// others may stand before it. This puts the line's objects in order again.
void ColumnArranger::keepOrderInRows() {
  std::map<const RDGuideline*, std::vector<Item**>>
      rows;  // their items that have chosen, from the left column on
  for (Column& column : columns_)
    for (Item*& item : column.items)
      if (item->row && !item->keepsColumn) rows[item->row].push_back(&item);
  for (auto& [row, places] : rows) {
    std::vector<Item*> items;
    for (Item** place : places) items.push_back(*place);
    std::ranges::stable_sort(items, {}, &Item::centre);
    for (size_t i = 0; i < items.size(); ++i) *places[i] = items[i];
  }
}

void ColumnArranger::Column::measure() {
  for (const Item* item : items) {
    if (!item->row || item->spans) continue;
    const int32_t needed = leastWidthOf(*item->object);
    if (needed && holdsNumber(*item->object)) {
      digits = std::max(digits, needed);
      usual = std::max(usual, usualWidthOf(*item->object, needed));
      const FLField& field = *item->object->GetFieldDefinition();
      if (!IsNumericType(field.GetValueType())) fixed = std::max(fixed, needed);
      if (field.IsSummaryField()) width = std::max(width, item->width);  // It may be longer than its records.
    } else {
      words = std::max(words, needed);
    }
  }
  least = std::max(words, digits);
  width = std::max(width, least);
}

int64_t ColumnArranger::sumOf(int32_t Column::*width) const {
  int64_t sum = 0;
  for (const Column& column : columns_) sum += column.*width;
  return sum;
}

// Answers false if there is no room for columns.
bool ColumnArranger::setWidths(int32_t available) {
  for (Column& column : columns_) column.measure();
  const int64_t gaps = int64_t(columns_.size()) * kColumnGap, sum = sumOf(&Column::width);
  if (sum <= 0 || gaps >= available) return false;

  if (gaps + sum > available) {
    narrow(available - gaps);
    giveWidthsToObjects(false);
    return true;
  }
  const double scale = std::max(available * kWidenedPart / double(gaps + sum), 1.0);
  for (Column& column : columns_) column.width = int32_t(column.width * scale);
  giveWidthsToObjects(scale == 1);
  return true;
}

// Where the columns stay as they are, their objects get no wider than needed. But numbers and their headings
// stand below each other, and totals are longer than what they add up.
void ColumnArranger::giveWidthsToObjects(bool columnsStay) {
  for (const Column& column : columns_) {
    for (Item* item : column.items) {
      if (!item->row) continue;
      item->newWidth = column.width;
      if (columnsStay && !holdsNumber(*item->object) && !endsAtTheRight(*item->object))
        item->newWidth = std::min(std::max(item->width, widthOfContent(*item->object)), column.width);
    }
  }
}

// What a column of numbers needs if all of them are of a usual length, and long words of its heading broken.
int32_t ColumnArranger::Column::fewest() const {
  return std::max(usual, std::min(words, kNarrowText));
}

ColumnArranger::NumbersGive ColumnArranger::askNumbers(int64_t room, int32_t text) const {
  NumbersGive give{-room, 0};
  for (const Column& column : columns_) {
    give.lack += column.digits ? column.least : std::max(column.least, std::min(column.width, text));
    if (column.digits) give.spare += column.least - column.fewest();
  }
  return give;
}

// Names and addresses are hard to read in columns of a few letters. They get what only long numbers need, and
// the long headings of numbers.
void ColumnArranger::takeRoomFromNumbers(int64_t room) {
  const auto [needed, spare] = askNumbers(room, kTightText);
  const int64_t lack = std::min(needed, spare);
  if (lack <= 0) return;
  for (Column& column : columns_) {
    if (!column.digits) continue;
    column.least -= int32_t((column.least - column.fewest()) * lack / spare);
    column.digits = std::min(column.digits, column.least);
  }
}

// No text gets less than others because its heading is short.
void ColumnArranger::levelTexts(int64_t room) {
  constexpr int32_t kStep = 20;
  for (int32_t level = kReadableText; level > 0; level -= kStep) {
    const auto leastAt = [&](const Column& column) {
      return column.digits ? column.least : std::max(column.least, std::min(column.width, level));
    };
    int64_t sum = 0;
    for (const Column& column : columns_) sum += leastAt(column);
    if (sum > room) continue;
    for (Column& column : columns_) column.least = leastAt(column);
    return;
  }
}

// All columns get narrower by the same part, but where that would cut off numbers or words, the others give
// more.
void ColumnArranger::narrow(int64_t room) {
  takeRoomFromNumbers(room);
  if (sumOf(&Column::least) > room)  // Long words are broken, digits are not.
    for (Column& column : columns_)
      column.least = std::max(column.digits, std::min(column.least, kNarrowText));
  if (sumOf(&Column::least) > room) {
    // Texts get as narrow as their headings: they can go on below, and digits cannot. A number that does not
    // fit says so, unlike a date.
    const bool datesFit = sumOf(&Column::fixed) <= room;
    for (Column& column : columns_) {
      column.width = std::min(column.width, std::max(column.least, kNarrowText));
      column.least = datesFit ? column.fixed : 0;
    }
  } else {
    levelTexts(room);
  }

  std::vector<Column*> shrinking;
  for (Column& column : columns_) shrinking.push_back(&column);
  int64_t sum = sumOf(&Column::width);
  // Each column that keeps its least width leaves less room to the others, which may then need theirs too.
  for (size_t before = 0; before != shrinking.size();) {
    before = shrinking.size();
    const double part = double(room) / double(sum);
    std::erase_if(shrinking, [&](Column* column) {
      if (column->width * part >= column->least) return false;
      room -= column->least;
      sum -= column->width;
      column->width = column->least;
      return true;
    });
  }
  for (Column* column : shrinking) column->width = int32_t(column->width * (double(room) / double(sum)));
}

void ColumnArranger::placeColumns(int32_t available, int32_t placement) {
  int32_t room = available;
  for (const Column& column : columns_) room -= column.width + kColumnGap;
  int32_t x = std::max(placement == 1 ? 0 : placement == 3 ? room : room / 2, kHalfGap);
  for (Column& column : columns_) {
    column.left = x;
    for (Item* item : column.items)
      item->newLeft = item->row ? x : item->left >= column.centre ? column.right() + kHalfGap : x - kHalfGap;
    x += column.width + kColumnGap;
  }
}

// Totals keep their width as far as the columns to the left are free.
void ColumnArranger::spreadTotals() {
  for (Item& item : items_) {
    if (!item.row || item.row == densest_ || !isTotal(*item.object)) continue;
    const int32_t end = item.newLeft + item.newWidth;
    int32_t start = columns_.front().left;
    for (const Item& other : items_)
      if (other.row == item.row && other.newLeft < item.newLeft)
        start = std::max(start, other.newLeft + other.newWidth + kColumnGap);
    item.newLeft = std::min(item.newLeft, std::max(start, end - item.width));
    item.newWidth = end - item.newLeft;
  }
}

// Texts keep their width as far as the columns to the right are free.
void ColumnArranger::spreadTexts() {
  for (Item& item : items_) {
    if (!item.row || item.row == densest_ || !beginsAtTheLeft(*item.object)) continue;
    int32_t end = columns_.back().right();
    for (const Item& other : items_)
      if (other.row == item.row && other.newLeft > item.newLeft)
        end = std::min(end, other.newLeft - kColumnGap);
    item.newWidth = std::max(item.newWidth, std::min(item.width, end - item.newLeft));
  }
}

void ColumnArranger::alignSingleObjects(const RDSection& section, int32_t alignment) const {
  if (alignment == 0) return;
  const int32_t left = columns_.front().left, room = columns_.back().right() - left;
  forEachRow(section, [&](const RDGuideline&, const std::vector<RDReportObject*>& objects) {
    if (!isSingleField(objects)) return;
    const int32_t free = std::max(room - objects[0]->GetWidth(), 0);
    objects[0]->SetLeft(left + (alignment == 2 ? free / 2 : alignment == 3 ? free : 0));
  });
}

void ColumnArranger::moveObjects() const {
  for (const Item& item : items_) {
    RDReportObject& object = *item.object;
    if (item.row) {
      const Rect rect = object.GetContentRect();
      if (item.newWidth < item.width && showsText(object)) object.SetCanGrow(true);  // Nothing is cut off.
      object.SetRect({item.newLeft, rect.top, item.newLeft + item.newWidth, rect.bottom});
    }
    if (item.end != End::Start) continue;
    const auto finish = std::ranges::find_if(
        items_, [&](const Item& other) { return other.object == &object && other.end == End::Finish; });
    const bool upright = finish->left == item.left;
    // Both ends of a short line may come to lie at the same side of a column. Such a line stays as it is, or
    // it would be gone.
    if (!upright && finish->newLeft <= item.newLeft) continue;
    object.SetLeft(item.newLeft);
    object.SetWidth(finish->newLeft - item.newLeft);
    static_cast<RDDrawingObject&>(object).endPoint.x = finish->newLeft;
  }
}

void ColumnArranger::addGuidelines() const {
  for (const Column& column : columns_) {
    RDGuideline& guideline = report_.AddGuideline(column.left);
    for (const Item* item : column.items)
      if (item->end != End::Finish) item->object->AttachToGuidelines(guideline);
  }
}

ErrorCode AutoArrange(RDReportDefinition& report, ArrangeOptions options) {
  if (report.settings.kind != ReportKind::Columnar) return 0;
  if (auto e = ArrangeObjects(report, options)) return e;
  for (RDSection* section : report.GetSections()) section->RemoveUnusedGuidelines(false);
  report.Changed(ChangeSections);
  return 0;
}

ErrorCode ArrangeObjects(RDReportDefinition& report, ArrangeOptions options) {
  report.DeleteRuler();
  report.Notify(ChangeGuidelines);
  for (RDSection* section : report.GetSections())
    section->AttachObjectsToGuidelines({.fill = true, .refit = true});
  ColumnArranger(*report.GetDocument()).Run(options);
  for (RDSection* section : report.GetSections())  // Only page footers keep their heights.
    if (section->IsHeader() || section->GetAreaKind() != AreaKind::Page) section->FitToContents(false);
  return 0;
}

}  // namespace vr
