/*
 * Restyles a report in one of a table of format styles: the title, print date, page number,
 * headings, group names and totals get rows, fonts, colours and borders, and rules are drawn
 * between them. ApplyReportFormatStyle clears earlier lines and boxes, hangs the objects on
 * guidelines and hands over to StyledReport, which styles the page, the groups and the report
 * footer before it arranges columns and draws rules. Guidelines serve as the rows of a section, so
 * most helpers place an object by row and not by height. The order matters, as rules need settled
 * heights and widened group names need settled columns. Reports that keep their own layout get the
 * guidelines and the change notice but no styling.
 */
#include "report/definition/format_styles.h"

#include "database/definition/database_definition.h"
#include "framework/app/message.h"
#include "framework/document/summary_info.h"
#include "framework/draw/brightness.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/bands/placed_objects.h"
#include "report/commands/formats/new_field_object.h"
#include "report/commands/objects/object_fonts.h"
#include "report/definition/column_arranger.h"
#include "report/definition/data_kind.h"
#include "report/definition/free_objects.h"
#include "report/definition/report_definition.h"
#include "report/definition/style_looks.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/special_fields.h"
#include "report/formats/border.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/objects/formatted_fields.h"
#include "report/objects/object_format.h"
#include "report/text/line_width.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

// Lengths are twips.
constexpr int32_t kTitleSize = 320;
// The gap between a group's name and what stands at its right. It shrinks to the lesser one if the name then
// has room as a whole.
constexpr int32_t kNameGap = 120, kLeastNameGap = 30;
// Twenty twips make a point, so these rules are two points and one point thick. The thin one also
// serves belowLetters as its distance from the letters.
constexpr int32_t kThickRule = 40, kThinRule = 20;

// The mask names underlining even when none is asked for, so an underline left by an earlier style
// is cleared and not kept.
FontCharFormat boldFont(bool underlined = false) {
  return {.mask = CFM_BOLD | CFM_UNDERLINE,
          .effects = underlined ? CFE_UNDERLINE : 0u,
          .weight = kBoldFontWeight};
}

// ---- Sections and their rows

bool isTotal(const RDReportObject& object) {
  // A field object may lack a definition, so that is tested before the definition is asked.
  return object.IsFieldObject() && object.GetFieldDefinition() &&
         object.GetFieldDefinition()->IsSummaryField();
}

// Everything else in the section moves down. A new guideline moves objects that hang on none only where
// placement is not free.
void insertRowOnTop(RDSection& section) {
  section.GetDesignOptions().edit().freeFormPlacement = false;
  section.InsertGuideline(0);
  // Free placement ends up on whatever it was before. That suits the callers, since placeFreely
  // has set it for the report's sections before any styling begins.
  section.GetDesignOptions().edit().freeFormPlacement = true;
}

// Makes sure of at least count rows. A section without guidelines first gets them from its own
// objects, and only what is still lacking is added on top. With count 2 and one row, the walk
// leaves 1 and one blank row is inserted; with three rows it leaves -1 and nothing happens.
void needRows(RDSection& section, int32_t count) {
  if (!section.GetFirstGuideline()) section.AttachObjectsToGuidelines({.fill = true, .refit = true});
  for (const RDGuideline* row = section.GetFirstGuideline(); row; row = row->GetNext()) --count;
  for (; count > 0; --count) insertRowOnTop(section);
}

// The section must have a row already, so callers run needRows first. If it has just one, that one
// is the answer.
RDGuideline& secondRow(const RDSection& section) {
  RDGuideline* first = section.GetFirstGuideline();
  return first->GetNext() ? *first->GetNext() : *first;
}

// Null tells callers that the section shows no total, which for the report footer also means that
// it gets no label.
RDGuideline* firstRowWithTotal(const RDSection& section) {
  for (int32_t i = 0; i < section.GetGuidelineCount(); ++i)
    if (std::ranges::any_of(section.GetGuideline(i)->GetObjects(), [](auto* o) { return isTotal(*o); }))
      return section.GetGuideline(i);
  return nullptr;
}

// Caps a text's height at one line of its font, so a heading 600 high in a font 240 high counts as
// 240. Without a font the whole height counts.
int32_t firstLineOf(const RDReportObject& text) {
  const LogicalFont* font = text.GetFont();
  return font ? std::min(text.GetHeight(), font->GetMetrics().height) : text.GetHeight();
}

int64_t countTexts(const RDGuideline& row) {
  return std::ranges::count_if(row.GetObjects(), &RDReportObject::IsTextObject);
}

// The row with the most texts, and of equal ones the lower. Null if there is no text.
RDGuideline* rowOfHeadings(const RDSection& section) {
  RDGuideline* best = nullptr;
  // The >= lets a later row win a tie: with 2, 0, 3 and 3 texts from the top, the fourth row is
  // chosen. Rows without texts are passed over even while nothing has been found.
  for (RDGuideline* row = section.GetFirstGuideline(); row; row = row->GetNext())
    if (countTexts(*row) && (!best || countTexts(*row) >= countTexts(*best))) best = row;
  return best;
}

// Hangs the object on this one row. The former horizontal guidelines go first, or the object would
// stay tied to them as well and could be stretched or pulled back. The cast needs a row that is a
// horizontal guideline, as those of GetFirstGuideline are taken to be here.
void putOnRow(RDReportObject& object, RDGuideline& row) {
  object.DetachHorizontalGuidelines();
  static_cast<RDHorizontalGuideline&>(row).AlignObject(object, true);
  RDSection& section = *object.GetSection();
  // The section grows if the object now reaches below it: it never gets lower than its contents.
  SetSectionHeight(*section.GetReportDefinition(), section, section.GetHeight());
}

// Also moves what hangs on the rows.
void spaceRows(const RDSection& section) {
  for (RDGuideline* row = section.GetFirstGuideline(); row; row = row->GetNext()) row->EnsureSpacing();
}

// The row settles the vertical place alone, so the left edge is set apart from it.
void putOnRow(RDReportObject& object, RDGuideline& row, int32_t x) {
  putOnRow(object, row);
  object.SetLeft(x);
}

// Answers the first match in the section's object order. Objects without a field definition drop
// out by themselves, as dynamic_cast turns a null pointer into null.
RDFieldObject* findSpecialField(const RDSection& section, VRSpecialVarType type) {
  for (auto& object : section.GetObjects()) {
    const auto* field = dynamic_cast<const RDSpecialVarFieldDefinition*>(object->GetFieldDefinition());
    if (field && field->GetSpecialType() == type) return dynamic_cast<RDFieldObject*>(object.get());
  }
  return nullptr;
}

// Works both ways: a suppressed section with objects is shown, and a shown section without any is
// suppressed. If the two already agree nothing is toggled, so a second call changes nothing.
void showIfFilled(RDSection& section) {
  if (section.GetSectionOptions()->suppress != section.GetObjects().IsEmpty())
    ToggleSectionSuppress(*section.GetReportDefinition(), section);
}

// The space above the first row may reach past the section's top edge, hence the limit at 0.
int32_t topOf(const RDGuideline& row) {
  return std::max(row.GetPosition() - row.GetSpaceAbove(), 0);
}
int32_t bottomOf(const RDGuideline& row) {
  return row.GetPosition() + row.GetSpaceBelow();
}
bool isBlank(const RDGuideline& row) {
  return row.GetConnections().IsEmpty();
}

// Says which way a rule gives way when its height would cut through an object.
enum class Towards { Top, Bottom };

// Answers the nearest height, in one direction, at which a rule cuts through nothing.
int32_t heightWithoutObjects(const RDSection& section, int32_t y, Towards direction) {
  const auto& objects = section.GetObjects();
  // The comparisons are strict, so a rule may touch an object's upper or lower edge. Drawings
  // don't count, or earlier rules and boxes would push new ones away.
  const auto isCut = [&](auto& object) {
    const Rect rect = object->GetContentRect();
    return !object->IsDrawingObject() && rect.top < y && rect.bottom > y;
  };
  // Leaving one object may land the rule inside another, so the search starts over after each
  // move. With objects from 100 to 300 and from 250 to 400, a rule at 200 going down moves to 300
  // and then to 400. Each move goes strictly one way, so the loop ends.
  for (auto cut = std::ranges::find_if(objects, isCut); cut != objects.end();
       cut = std::ranges::find_if(objects, isCut)) {
    const Rect rect = (*cut)->GetContentRect();
    y = direction == Towards::Top ? rect.top : rect.bottom;
  }
  return y;
}

// Texts of a record or a group may take more lines than in the design. A rule below them then moves down.
bool followsTexts(const RDSection& section, int32_t y) {
  const AreaKind kind = section.GetAreaKind();
  const auto isAbove = [&](auto& object) {
    return object->IsDrawingObject() || object->GetContentRect().bottom <= y;
  };
  // A rule at the very top has no text above it and stays put. One object that reaches below the
  // rule is enough to keep it fixed too.
  return y > 0 && (kind == AreaKind::Detail || kind == AreaKind::Group) &&
         std::ranges::all_of(section.GetObjects(), isAbove);
}

void drawRule(RDSection& section, int32_t y, int32_t thickness, Color colour,
              Towards direction = Towards::Bottom) {
  // Going up may lead to an object that starts above the section's edge, so the result is held at
  // 0 or more.
  y = std::max(heightWithoutObjects(section, y, direction), 0);
  RDReportDefinition& report = *section.GetReportDefinition();
  // The section must be high enough before the line is made, because the line's ends are given as
  // points within it. The height grows here but never shrinks.
  SetSectionHeight(report, section, std::max(section.GetHeight(), y));
  auto line = std::make_unique<RDLineObject>(
      DrawingSpan{&section, {0, y}, &section, {section.GetWidth(), y}, followsTexts(section, y)},
      DrawingPen{.style = vrLSSingleLine, .thickness = thickness, .colour = colour});
  // Taken before the call, since the pointer is moved from there and C++ doesn't fix the order in
  // which arguments are evaluated.
  const Rect rect = line->GetContentRect();
  InsertObject(report, std::move(line), section, rect);
}

// Where there is room, a rule of a table keeps clear of the letters above it.
int32_t belowLetters(const RDSection& section, int32_t bottom) {
  // Tries a place 20 lower than the row's bottom. With a bottom of 240 the rule goes to 260, but
  // if an object spans 250 to 400, a rule at 260 would cut it and 240 is kept.
  const int32_t lower = bottom + kThinRule;
  return heightWithoutObjects(section, lower, Towards::Bottom) == lower ? lower : bottom;
}

void underlineRows(RDSection& section) {
  // Blank rows get no rule, so rows that were inserted only for spacing stay empty to the eye.
  for (const RDGuideline* row = section.GetFirstGuideline(); row; row = row->GetNext())
    if (!isBlank(*row)) drawRule(section, belowLetters(section, bottomOf(*row)), kThinRule, Color{});
}

void drawTableRow(RDSection& section) {
  // Drawings are left out, so the rule at the top doesn't count towards the lower one. If the
  // section is 300 high and its objects end at 290, the lower rule goes to 310 and drawRule raises
  // the section to hold it.
  int32_t bottom = 0;
  for (auto& object : section.GetObjects())
    if (!object->IsDrawingObject()) bottom = std::max(bottom, object->GetContentRect().bottom);
  drawRule(section, 0, kThinRule, Color{});
  drawRule(section, std::max(section.GetHeight(), belowLetters(section, bottom)), kThinRule, Color{});
}

// ---- Texts

bool isReadableOn(Color back, Color text) {
  constexpr int32_t kLeast = 110;  // the least difference in brightness
  // No background at all counts as readable. Otherwise brightness decides and not hue: values of
  // 200 and 100 differ by 100 and fail.
  return back == kNoColour || std::abs(brightnessOf(back) - brightnessOf(text)) >= kLeast;
}

// Gives an object's text its look. The report's former background goes where it would hide the text.
void setFont(RDReportObject& object, const FontCharFormat& font, Color colour) {
  // A true result means failure here, and then the backgrounds stay as they are, since the new
  // colour was not applied.
  if (SetObjectFont(object, font, colour)) return;
  RDSection& section = *object.GetSection();
  // This background belongs to the whole section, so one text that would be hard to read removes
  // it for its neighbours as well. The object's own background is judged separately below.
  if (!isReadableOn(section.GetSectionOptions()->backColor, colour)) {
    RDSectionOptions options;
    options.Assign(section.GetSectionOptions());
    options.edit().backColor = kNoColour;
    section.SetSectionOptions(options);
  }
  if (!isReadableOn((*object.GetAdornment())->backColour, colour)) {
    RDAdornmentType border = *object.GetAdornment();
    border.edit().backColour = kNoColour;
    static_cast<void>(object.SetAdornment(border));
  }
}

// "Total for " + {Customers.name}
bool names(const RDReportObject& object, const RDFieldDefinition& field) {
  FieldCollector used;
  object.GetUsedFields(used, {});
  // The field must be used in an object that shows text; that it is used elsewhere, for instance
  // in a formula of some other object, doesn't count.
  return showsText(object) && used.Contains(&field);
}

// "All orders", but not "Orders: 400". A total may be a text too.
bool isOwnLabel(const RDReportObject* object) {
  FieldCollector used;
  object->GetUsedFields(used, {});
  return showsText(*object) && std::ranges::none_of(used, &RDFieldDefinition::IsSummaryField);
}

// ---- Applying one. What fails leaves an object as it was.

class StyledReport {
 public:
  // Both arguments are kept as references and must outlive this object. It is meant for a single
  // apply, as totalLabel_ is carried from the styling to the arranging.
  StyledReport(RDReportDefinition& report, const FormatStyle& style) : report_(report), style_(style) {}

  void apply() {
    // Made before anything moves and asked to follow once the styled objects have their rows, but
    // before the columns are arranged.
    FreeObjects others(report_);
    if (const RDAreaPair* page = report_.GetPageAreaPair()) {
      // If the first section of the report header holds the title, the date goes there too.
      // Otherwise both go into the last section of the page header.
      const RDFieldObject* title = FindTitleInReportHeader(report_);
      if (RDSection* section = title ? title->GetSection() : page->GetHeaderArea().GetLastSection())
        placeTitleAndDate(*section);
      if (RDSection* footer = page->GetFooterArea().GetFirstSection();
          footer && !report_.GetParentDefinition())
        placePageNumber(*footer);
      for (auto& header : page->GetHeaderArea().GetSections()) styleHeadings(*header);
    }
    RDSection* total = report_.GetReportAreaPair()->GetFooterArea().GetFirstSection();
    if (total) placeTotalLabel(*total);
    if (style_.rules == StyleRules::Table && !ofCube_) hideGroupHeaders();
    for (uint16_t n = 0; n < report_.GetNumberOfGroups(); ++n) styleGroup(*report_.GetGroupAreaPair(n));
    // Comes after the total label is placed, because the spacing of the rows at the end must take
    // the label's height into account.
    if (total) styleObjects(*total, {.reportFooter = true});
    others.follow();
    arrange();
  }

 private:
  // ---- The page's items

  void placeTitleAndDate(RDSection& section) {
    constexpr int32_t kRowsAboveOthers = 3;  // for the title, the date, and one that stays blank
    RDFieldObject* title = findSpecialField(section, vrSVTReportTitle);
    RDFieldObject* date = findSpecialField(section, vrSVTPrintDate);
    needRows(section, 1);
    int32_t rows = 0;
    // Counts the rows at the top that hold nothing but the title and the date. If some other
    // object hangs on the second row, the count is 1, two rows are inserted, and that object ends
    // up on the fourth.
    for (const RDGuideline* row = section.GetFirstGuideline(); row; row = row->GetNext(), ++rows)
      if (std::ranges::any_of(row->GetObjects(), [&](auto* o) { return o != title && o != date; })) break;
    for (; rows < kRowsAboveOthers; ++rows) insertRowOnTop(section);

    const SummaryInfo* summary = report_.GetDocument()->GetSummaryInfo();
    const std::string text = summary ? summary->GetTitle() : "";
    // Without a title in the summary info the field would show nothing, so it is removed. The
    // pointer is not used after that.
    if (text.empty() && title) {
      static_cast<void>(RemoveObject(report_, *title));
    } else if (!text.empty()) {
      if (!title) title = addSpecialField(section, vrSVTReportTitle, *section.GetFirstGuideline());
      if (title) styleTitle(*title, text);
    }
    if (!date) date = addSpecialField(section, vrSVTPrintDate, secondRow(section));
    // A date that could not be made is skipped, and the rest of the layout goes on without it.
    if (date) {
      setFont(*date, {}, style_.printDate);
      alignItem(*date);
      putOnRow(*date, secondRow(section), 0);
    }
    // Must follow both placements, because the large title needs more height than its row had
    // before.
    spaceRows(section);
  }

  void styleTitle(RDFieldObject& title, const std::string& text) {
    FontCharFormat font = boldFont();
    // The size is applied only if the mask names it. boldFont names weight and underline alone.
    font.mask |= CFM_SIZE;
    font.size = kTitleSize;
    setFont(title, font, style_.title.colour);
    static_cast<void>(SetObjectBorder(title, RDAdornmentType(style_.title.border)));
    alignItem(title);
    const LogicalFont& shown = *title.GetFont();
    // Measured after the font is set, since the bold and larger letters decide the width. The
    // added space leaves a little room at the end, and a long title is cut to the section's width.
    const int32_t width = std::min(shown.GetAdvances().width(text + " "), title.GetSection()->GetWidth());
    title.SetSize({width, shown.GetMetrics().height});
    putOnRow(title, *title.GetSection()->GetFirstGuideline(), 0);
  }

  void placePageNumber(RDSection& section) {
    needRows(section, 1);
    // Exists for certain once needRows has run. Rows are added on top, so an existing lowest row
    // stays the lowest.
    RDGuideline& lowest = *section.GetLastGuideline();
    RDFieldObject* number = findSpecialField(section, vrSVTPageNumber);
    if (!number) number = addSpecialField(section, vrSVTPageNumber, lowest);
    if (!number) return;
    setFont(*number, {}, style_.pageNumber);
    putOnRow(*number, lowest, 0);
  }

  void placeTotalLabel(RDSection& section) {
    const std::string text = resourceText(textId::grandTotalHeading);
    RDTextObject* label = section.FindTextObjectByText(text);
    RDGuideline* row = firstRowWithTotal(section);
    // A style without a label, or a footer without a total, loses a label that an earlier style
    // put there. The label is recognised by its text alone.
    if (!style_.label || !row) {
      if (label) static_cast<void>(RemoveObject(report_, *label));
      return;
    }
    // If the row already has a text without a total in it, that text serves as the label and no
    // second one is added.
    if (!label && std::ranges::none_of(row->GetObjects(), isOwnLabel)) label = addText(section, text);
    if (!label) return;
    setFont(*label, boldFont(), style_.label->colour);
    // Bold letters are wider, so the width is measured after setFont. A label that is already
    // wider keeps its width.
    label->SetWidth(std::max(label->GetWidth(), label->GetFont()->GetAdvances().width(text + ' ')));
    static_cast<void>(SetObjectBorder(*label, RDAdornmentType(style_.label->border)));
    putOnRow(*label, *row, 0);
    // Kept for arrange, which measures the height again once the columns have their widths.
    totalLabel_ = label;
  }

  void styleHeadings(const RDSection& section) {
    const RDGuideline* row = rowOfHeadings(section);
    if (!row) return;
    // Fields on the same row keep their look, and so do texts on other rows.
    for (RDReportObject* object : row->GetObjects())
      if (object->IsTextObject()) setFont(*object, boldFont(style_.headingsUnderlined), style_.headings);
  }

  void alignItem(RDReportObject& object) {
    RDReportObjectFormat format = *object.GetObjectFormat();
    // The other styles set the default alignment outright, so the centring of a former table
    // doesn't linger.
    format.edit().horAlignment = style_.isTable() ? vrHorCenterAlign : vrDefaultAlign;
    static_cast<void>(SetObjectFormat(report_, object, format));
  }

  // ---- New objects

  RDFieldObject* addSpecialField(RDSection& section, VRSpecialVarType type, RDGuideline& row) {
    RDSpecialVarFieldDefinition* field = nullptr;
    // A true result means that the field could not be had, and callers then go on without the
    // object.
    if (report_.GetFieldManager().GetSpecialVarField(type, field)) return nullptr;
    return addField(section, *field, NewObjectFontSlot::Field, row, 0);
  }

  // Makes the object, gives it to the report and hangs it on the row. Null means that there was no
  // font or that making it failed, and in both cases nothing has been inserted.
  RDFieldObject* addField(RDSection& section, RDFieldDefinition& field, NewObjectFontSlot slot,
                          RDGuideline& row, int32_t x) {
    const LogicalFont* font = GetNewObjectFont(*report_.GetFontManager(), slot);
    std::unique_ptr<RDReportObject> made;
    if (!font || makeFieldObject(section, field, font->GetKey(), made)) return nullptr;
    Size size = made->GetNaturalSize().value_or(Size{});
    // What is known before the first record may turn out longer than other values: a date, a title.
    if (field.IsEvaluatedBeforeReadingRecords()) size.cx = size.cx * 135 / 100;
    RDReportObject& object = InsertObject(report_, std::move(made), section, {x, 0, x + size.cx, size.cy});
    putOnRow(object, row);
    return dynamic_cast<RDFieldObject*>(&object);
  }

  // The text starts at the section's top left corner. The caller must put it on its row and give
  // it its look.
  RDTextObject* addText(RDSection& section, const std::string& text) {
    LogicalFont* font = GetNewObjectFont(*report_.GetFontManager(), NewObjectFontSlot::Text);
    if (!font) return nullptr;
    const Size size{widthOfLine(text, *font), font->GetMetrics().height};
    return dynamic_cast<RDTextObject*>(&InsertObject(
        report_, RDTextObject::CreateWithText(&section, text, font), section, {0, 0, size.cx, size.cy}));
  }

  // ---- Groups and totals

  // But for one that shows more than the group's name, such as a total, a chart or a subreport.
  void hideGroupHeaders() {
    for (uint16_t n = 0; n < report_.GetNumberOfGroups(); ++n) {
      const RDGroupAreaPair& group = *report_.GetGroupAreaPair(n);
      // An entry without a field doesn't stand in the way, and a plain text has no entries at all,
      // so all_of holds for it. An empty header is hidden for the same reason.
      const auto isName = [&](const FormattedField& shown) {
        return !shown.field || shown.field->IsGroupNameField() ||
               shown.field == group.GetGroupOptions().GetConditionField();
      };
      const auto isOfName = [&](auto& object) {
        return object->IsDrawingObject() || ((object->IsFieldObject() || object->IsTextObject()) &&
                                             std::ranges::all_of(formattedFields(*object), isName));
      };
      const auto hasOnlyNames = [&](auto& section) {
        return std::ranges::all_of(section->GetObjects(), isOfName);
      };
      RDArea& header = group.GetHeaderArea();
      // The call toggles, so it must be kept from headers that are already hidden or it would show
      // them again.
      if (header.IsDrillDownVisible() && std::ranges::all_of(header.GetSections(), hasOnlyNames))
        ToggleAreaHideForDrillDown(report_, header);
    }
  }

  void styleGroup(const RDGroupAreaPair& group) {
    RDSection* header = ofCube_ ? group.GetHeaderArea().GetFirstSection() : headerWithName(group);
    RDSection* footer = group.GetFooterArea().GetFirstSection();
    // Tables take the name and the totals in one row. The other styles need a second one, as the
    // first stays blank above the totals. Either section may be missing.
    for (RDSection* section : {header, footer})
      if (section) needRows(*section, style_.isTable() ? 1 : 2);
    if (ofCube_) {
      if (footer) showIfFilled(*footer);
    } else {
      if (header && style_.nameInHeader) placeGroupName(*header, group);
      if (footer) placeGroupName(*footer, group);
    }
    const bool outermost = group.GetGroupNumber() == 1;
    if (header) styleObjects(*header, {.outermostGroup = outermost, .header = true});
    if (footer) styleObjects(*footer, {.outermostGroup = outermost});
  }

  // Below it may be sections that only hold a chart or a subreport.
  static RDSection* headerWithName(const RDGroupAreaPair& group) {
    for (auto& section : group.GetHeaderArea().GetSections())
      if (findGroupName(*section, group.GetGroupOptions())) return section.get();
    return group.GetHeaderArea().GetLastSection();
  }

  // The group's name stands in the column of its field, or else at the left.
  void placeGroupName(RDSection& section, const RDGroupAreaPair& group) {
    // Must be asked first, because it may insert a row or move the totals, and the name is placed
    // relative to the result.
    RDGuideline& row = rowOfName(section);
    RDReportObject* object = findGroupName(section, group.GetGroupOptions());
    RDFieldDefinition* field = group.GetGroupOptions().GetConditionField();
    RDFieldDefinition* name = group.GetGroupOptions().GetGroupNameField();
    if (!name) name = field;
    if (!object && name) object = addField(section, *name, NewObjectFontSlot::GroupNameField, row, 0);
    if (!object) return;
    const RDReportObject* column = field ? report_.GetDetailArea()->FindFieldObject(*field) : nullptr;
    // The name takes the width of its column in the details. If the field isn't shown there, the
    // name keeps its width and merely starts at the left edge of the first detail field.
    if (column) object->SetWidth(column->GetWidth());
    if (!column) column = firstDetail();
    const int32_t x = column ? column->GetPosition().x : 0;
    const RDReportObject* label = nullptr;
    // A label before the name wins over the column: with the column at 500 and the label ending at
    // 720, the name starts at 720. The label is set whenever a row is returned, so it may be used
    // then.
    if (RDGuideline* labelled = findRowWithLabel(*object, label))
      putOnRow(*object, *labelled, std::max(x, label->GetContentRect().right));
    else
      putOnRow(*object, row, x);
    object->SetCanGrow(true);  // A long name takes several lines.
  }

  // "Customer:" stays before the name. Null if nothing does.
  static RDGuideline* findRowWithLabel(const RDReportObject& name, const RDReportObject*& label) {
    // The label must come in as null. Only rows on which the name itself hangs are looked at, and
    // of several texts to its left the nearest one is taken.
    for (RDGuideline* row = name.GetSection()->GetFirstGuideline(); row; row = row->GetNext()) {
      const std::vector<RDReportObject*> objects = row->GetObjects();
      if (std::ranges::find(objects, &name) == objects.end()) continue;
      for (const RDReportObject* object : objects)
        if (object->IsTextObject() && isOwnLabel(object) && object->GetPosition().x < name.GetPosition().x &&
            (!label || object->GetPosition().x > label->GetPosition().x))
          label = object;
      if (label) return row;
    }
    return nullptr;
  }

  // In a column that is too narrow for its texts, or for bold ones, a name goes on over those beside it.
  void spreadGroupName(const RDSection& section, const RDGroupOptions& group) {
    RDReportObject* name = findGroupName(section, group);
    const RDFieldDefinition* field = group.GetConditionField();
    const RDReportObject* column = field ? report_.GetDetailArea()->FindFieldObject(*field) : nullptr;
    int32_t needed = 0;
    // The detail field counts as well as the name, because the name's natural width alone may say
    // too little about how long the group's values get.
    for (const RDReportObject* object : {column, static_cast<const RDReportObject*>(name)})
      if (object) needed = std::max(needed, object->GetNaturalSize().value_or(Size{}).cx);
    if (!name || needed <= name->GetWidth()) return;
    const Rect rect = name->GetContentRect();
    int32_t end = section.GetWidth();
    // Only objects to the right that share some height with the name limit it. Without any, it may
    // reach the section's right edge.
    for (auto& object : section.GetObjects())
      if (const Rect other = object->GetContentRect(); !object->IsDrawingObject() &&
                                                       other.left >= rect.right && other.top < rect.bottom &&
                                                       other.bottom > rect.top) {
        // With the name at 0 and a neighbour at 1000, a need of 950 fits before 970 and is met in
        // full. A need of 980 doesn't, so the usual gap applies and the name ends at 880.
        const bool isWhole = rect.left + needed <= other.left - kLeastNameGap;
        end = std::min(end, other.left - (isWhole ? kLeastNameGap : kNameGap));
      }
    // The name never gets narrower than it was, even if a neighbour stands closer than the gap.
    name->SetWidth(std::max(rect.width(), std::min(needed, end - rect.left)));
  }

  // Looks for field objects of either field first, and only then for texts that have one built in.
  // So a plain name field is preferred to a text such as a total's caption that mentions the
  // group.
  static RDReportObject* findGroupName(const RDSection& section, const RDGroupOptions& group) {
    const RDFieldDefinition* fields[] = {group.GetConditionField(), group.GetGroupNameField()};
    for (const RDFieldDefinition* field : fields)
      if (RDReportObject* object = field ? section.FindFieldObject(*field) : nullptr) return object;
    for (const RDFieldDefinition* field : fields)
      for (auto& object : section.GetObjects())
        if (field && names(*object, *field)) return object.get();
    return nullptr;
  }

  const RDReportObject* firstDetail() const {
    const RDReportObject* first = nullptr;
    for (auto& section : report_.GetDetailArea()->GetHeaderArea().GetSections())
      for (auto& object : section->GetObjects())
        if (object->IsFieldObject() && (!first || object->GetPosition().x < first->GetPosition().x))
          first = object.get();
    return first;
  }

  // The row of the totals. But for tables, the row above them stays blank, and they take their labels along.
  RDGuideline& rowOfName(RDSection& section) {
    RDGuideline* totals = firstRowWithTotal(section);
    if (style_.isTable()) return totals ? *totals : *section.GetFirstGuideline();
    // The blank row pushes the totals from first to second place, so the line below finds them
    // there and nothing else has to move.
    if (totals && totals == section.GetFirstGuideline()) insertRowOnTop(section);
    RDGuideline& second = secondRow(section);
    if (totals && totals != &second)
      for (RDReportObject* object : totals->GetObjects())
        if (isTotal(*object)) putOnRow(*object, second);
    return second;
  }

  void styleObjects(const RDSection& section, StyledPlace at) {
    at.ofCube = ofCube_;
    // The report footer comes first, then the outermost group; what is left gets the colour of
    // inner groups.
    const Color colour = at.reportFooter     ? style_.reportTotal
                         : at.outermostGroup ? style_.outermostGroup
                                             : style_.innerGroups;
    for (RDGuideline* row = section.GetFirstGuideline(); row; row = row->GetNext()) {
      // A copy, because putOnRow takes each object off the row and hangs it there again, which
      // changes the row's own list during the walk.
      const std::vector<RDReportObject*> objects = row->GetObjects();
      for (RDReportObject* object : objects) {
        // Texts in the report footer are passed over, so the total label keeps the look that
        // placeTotalLabel gave it. In group sections texts are styled along with the fields.
        if (!object->IsFieldObject() && at.reportFooter) continue;
        at.isTotal = isTotal(*object);
        setFont(*object, boldFont(), colour);
        static_cast<void>(SetObjectBorder(*object, RDAdornmentType(style_.border(at))));
      }
      for (RDReportObject* object : objects) putOnRow(*object, *row);  // Borders may have moved some down.
    }
    spaceRows(section);
  }

  // ---- Columns and rules

  void arrange() {
    // The numbers are explained at ArrangeOptions.
    const ArrangeOptions columns{.pageHeaderAlignment = style_.isTable() ? 2 : 1,
                                 .pageFooterAlignment = 3,
                                 .columnPlacement = report_.GetParentDefinition() ? 1 : 0};
    static_cast<void>(ArrangeObjects(report_, columns));
    // In a narrow column a text takes several lines, and the rule belongs below the last.
    if (totalLabel_) totalLabel_->SetHeight(totalLabel_->MeasureText());
    if (const RDAreaPair* page = report_.GetPageAreaPair())
      if (const RDSection* header = page->GetHeaderArea().GetLastSection()) fitHeadings(*header);
    drawRules();
    // The new rules run across the whole section. Arranged once more, they end at the outer columns.
    static_cast<void>(AutoArrange(report_, columns));
    // Comes after the last arranging, as it measures the gaps between the final columns and lets
    // names run into them.
    for (uint16_t n = 0; n < report_.GetNumberOfGroups(); ++n) {
      const RDGroupAreaPair& group = *report_.GetGroupAreaPair(n);
      for (const bool header : {true, false})
        for (auto& section : group.GetArea(header).GetSections())
          spreadGroupName(*section, group.GetGroupOptions());
    }
    FitReportAreas(report_);
  }

  static void fitHeadings(const RDSection& section) {
    const RDGuideline* row = rowOfHeadings(section);
    if (!row) return;
    // Texts that may not grow keep the height they have.
    for (RDReportObject* object : row->GetObjects())
      if (auto* text = dynamic_cast<RDTextObject*>(object); text && (*text->GetObjectFormat())->canGrow)
        text->SetHeight(text->MeasureText());
  }

  void drawRules() {
    const RDAreaPair* page = report_.GetPageAreaPair();
    RDSection* header = page ? page->GetHeaderArea().GetLastSection() : nullptr;
    RDSection* details = report_.GetDetailArea()->GetHeaderArea().GetLastSection();
    // Without a detail section no style draws rules, not even those of headings or totals.
    if (!details) return;
    switch (style_.rules) {
      case StyleRules::None: return;
      case StyleRules::Table:
        // Tables rule each filled heading row and frame the details above and below. A drop table
        // has lines under the filled rows of details and group footers instead.
        if (header) underlineRows(*header);
        drawTableRow(*details);
        return;
      case StyleRules::DropTable:
        underlineRows(*details);
        for (uint16_t n = 0; n < report_.GetNumberOfGroups(); ++n)
          for (auto& footer : report_.GetGroupAreaPair(n)->GetFooterArea().GetSections())
            underlineRows(*footer);
        return;
      case StyleRules::Totals:
      case StyleRules::Groups: break;
    }
    if (header) drawRulesOfHeadings(*header);
    if (RDSection* total = report_.GetReportAreaPair()->GetFooterArea().GetFirstSection())
      drawRulesOfTotal(*total);
    // Only the first group gets rules; groups inside it go without, whatever their number.
    if (report_.GetNumberOfGroups()) drawRulesOfGroup(*report_.GetGroupAreaPair(0));
  }

  void drawRulesOfHeadings(RDSection& section) {
    const RDGuideline* row = rowOfHeadings(section);
    if (!row) return;
    int32_t tallest = 0;
    for (auto& object : section.GetObjects())
      if (object->IsTextObject()) tallest = std::max(tallest, firstLineOf(*object));
    // Puts the thick rule above the letters of the headings. With the row at 600, an offset of 40
    // and a tallest line of 240, it goes to 600 - 20 - 240 = 340. A heading of several lines
    // counts with one, and if the rule would then cut it, the rule moves up to its top.
    drawRule(section, std::max(row->GetPosition() - row->GetOffsetFrom() / 2 - tallest, 0), kThickRule,
             style_.thickRule, Towards::Top);
    drawRule(section, bottomOf(*row), kThinRule, style_.headingRule);
  }

  void drawRulesOfTotal(RDSection& section) {
    const RDGuideline *first = section.GetFirstGuideline(), *row = rowOfHeadings(section);
    if (!first) return;
    // A blank first row offers its own position for the rule; otherwise the rule goes to the top
    // of the filled row. The thin rule goes below the row with the most texts, or below the last
    // row if there are none.
    drawRule(section, isBlank(*first) ? first->GetPosition() : topOf(*first), kThickRule, style_.thickRule);
    drawRule(section, bottomOf(row ? *row : *section.GetLastGuideline()), kThinRule, style_.totalRule);
  }

  void drawRulesOfGroup(const RDGroupAreaPair& group) {
    const bool ruledHeader = style_.rules == StyleRules::Groups;
    RDSection *header = group.GetHeaderArea().GetLastSection(),
              *footer = group.GetFooterArea().GetFirstSection();
    if (ruledHeader && header && header->GetLastGuideline())
      drawRule(*header, bottomOf(*header->GetLastGuideline()), kThinRule, Color{});
    // With ruled headers the footer's rule runs along its top, so the group's details stand
    // between two lines. In the other style it closes the group below the footer's last row.
    if (footer && footer->GetLastGuideline())
      drawRule(*footer, ruledHeader ? 0 : bottomOf(*footer->GetLastGuideline()), kThinRule, style_.totalRule);
  }

  RDReportDefinition& report_;
  const FormatStyle& style_;
  // Members are initialised in the order of their declaration, so this must stay below report_,
  // which it reads.
  const bool ofCube_ = report_.settings.dataKind == kOlapData;
  RDTextObject* totalLabel_ = nullptr;  // null if the style has none
};

// Labels, reports in several columns, form letters and forms have a layout of their own.
bool keepsLayout(const RDReportDefinition& report) {
  constexpr int32_t kFormLetter = 12, kForm = 13;  // as the report expert numbers them
  const int32_t data = report.settings.dataKind;
  return report.settings.kind != ReportKind::Columnar || data == kFormLetter || data == kForm;
}

void placeFreely(const RDReportDefinition& report) {
  for (RDSection* section : report.GetSections())
    if (!section->GetDesignOptions()->freeFormPlacement)
      section->GetDesignOptions().edit().freeFormPlacement = true;
}

// Reports over a cube's script have no headings.
void suppressPageHeaders(RDReportDefinition& report) {
  // The call toggles, so headers that are suppressed already are left out or they would come back.
  if (const RDAreaPair* page = report.GetPageAreaPair())
    for (auto& header : page->GetHeaderArea().GetSections())
      if (!header->GetSectionOptions()->suppress) ToggleSectionSuppress(report, *header);
}

// A table has hidden only the headers. Who hides a group for a drill-down hides its footer too.
void showHeadersHiddenByTable(RDReportDefinition& report) {
  // A hidden header beside a visible footer is taken as the mark of a table. Where both are
  // hidden, the group stays hidden.
  for (uint16_t n = 0; n < report.GetNumberOfGroups(); ++n) {
    const RDGroupAreaPair& group = *report.GetGroupAreaPair(n);
    if (RDArea& header = group.GetHeaderArea();
        !header.IsDrillDownVisible() && group.GetFooterArea().IsDrillDownVisible())
      ToggleAreaHideForDrillDown(report, header);
  }
}

}  // namespace

void ChangeReportFormatStyle(RDReportDefinition& report, int32_t style) {
  // Read before the setting is overwritten. The conditions match those under which apply hides
  // headers, so reports that never had theirs hidden by a table are left alone.
  const bool wasTable = report.settings.formatStyle == vrRFTableStyle && !keepsLayout(report) &&
                        report.settings.dataKind != kOlapData;
  if (wasTable && style != vrRFTableStyle) showHeadersHiddenByTable(report);
  report.settings.formatStyle = style;
  ApplyReportFormatStyle(report);
}

void ApplyReportFormatStyle(RDReportDefinition& report) {
  constexpr int32_t kScriptData = 6;  // The data kind of a report over a cube's script.
  const int32_t style = report.settings.formatStyle;
  // The range check also guards the index into kFormatStyles below. A style number outside the
  // table leaves the layout as it is.
  const bool arranges = !keepsLayout(report) && style >= 0 && style < kFormatStyleCount;
  if (arranges) {
    placeFreely(report);
    // Takes away the rules of the former style, or each change of style would add another set.
    RemoveStyleLinesAndBoxes(report);
  }
  // Who hears of the guidelines may add or delete sections.
  for (size_t i = 0; i < report.GetSections().size(); ++i)
    report.GetSections()[i]->AttachObjectsToGuidelines({.fill = true, .refit = true});
  if (arranges) StyledReport(report, kFormatStyles[style]).apply();
  // Sent even if nothing was arranged, since the setting itself may have changed.
  report.Changed(ChangeFormatStyle);
  if (!arranges) return;
  placeFreely(report);  // Again: a client that heard the notice may have changed a section's options.
  if (report.settings.dataKind == kScriptData && report.GetDatabaseDefinition().UsesScriptMethod())
    suppressPageHeaders(report);
}

RDFieldObject* FindTitleInReportHeader(const RDReportDefinition& report) {
  // Looks in the first section of the report header and no further; a title in a later section
  // isn't found.
  const RDSection* first = report.GetReportAreaPair()->GetHeaderArea().GetFirstSection();
  return first ? findSpecialField(*first, vrSVTReportTitle) : nullptr;
}

void RemoveStyleLinesAndBoxes(RDReportDefinition& report) {
  if (keepsLayout(report)) return;
  for (auto collect : {CollectLines, CollectBoxes}) {
    std::vector<RDDrawingObject*> drawings;
    collect(report, drawings);
    // The first count limits the attempts, so a drawing that can't be removed doesn't keep the
    // loop going for ever. With three lines there are at most three attempts, and fewer if others
    // vanish meanwhile.
    for (size_t count = drawings.size(); count-- && !drawings.empty();) {
      static_cast<void>(RemoveObject(report, *drawings.back()));
      drawings.clear();  // Who heard of it may have removed others.
      collect(report, drawings);
    }
  }
}

void FitReportAreas(RDReportDefinition& report) {
  const RDAreaPair* pair = report.GetReportAreaPair();
  // Areas with several sections are left alone. A single one is suppressed when empty and shown
  // when it has objects.
  for (bool header : {true, false})
    if (const auto& sections = pair->GetArea(header).GetSections(); sections.GetSize() == 1)
      showIfFilled(*sections[0]);
}

}  // namespace vr
