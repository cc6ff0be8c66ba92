/*
 * Builds the table of formatting commands for objects, fonts, fields inside an edited text, and
 * sections. Small templates turn a kind, direction, style or alignment into plain functions, so
 * that the entry's run, condition and check mark share one constant. Font commands read the look
 * of the selection, derive the new one and hand it to the functions of looks.h, which apply it to
 * the edited text or to all selected objects. Section commands act on the section that the surface
 * reports, or on the area that is its parent. Most run functions expect that their condition was
 * checked just before.
 */
#include "client/DArea.h"
#include "client/DFieldObject.h"
#include "client/DGraphObject.h"
#include "client/DReportObject.h"
#include "client/DSection.h"
#include "client/DSubreportObject.h"
#include "client/DTextObject.h"
#include "designer/looks.h"
#include "designer/menus/menus.h"
#include "platform/window/choice_dialogs.h"

using namespace vr;
using client::DGraphObject;
using client::DReport;
using client::DReportObject;
using client::DSection;
using client::DSubreportObject;
using client::DTextObject;

// ---- Objects

static void formatObjects(DesignWindow& w) {
  // An object that can be had singly is formatted by its own method; otherwise the whole selection
  // goes to the design in one call.
  if (const auto object = w.selected<DReportObject>())
    object.formatObject(int32_t(w.handle()));
  else
    w.design().formatReportObjects(w.surface()->selection.list(), int32_t(w.handle()));
}

// False when no single object is at hand, so callers may go on to use the selected object once
// this is true.
template <VRObjectKind kind>
static bool isOf(DesignWindow& w) {
  const auto object = w.selected<client::ReportObject>();
  return object && object.Kind() == kind;
}
static bool isGrid(DesignWindow& w) {
  // Both kinds are formatted by the same command, formatCrossTab.
  return isOf<vrCrossTabObject>(w) || isOf<vrOlapGridObject>(w);
}
static bool is3DChart(DesignWindow& w) {
  // The kind is tested first, so that only a chart is asked whether it is three-dimensional.
  return isOf<vrGraphObject>(w) && w.selected<DGraphObject>().is3DChart();
}

template <VRObjectMoveDirection direction>
static void moveOrder(DesignWindow& w) {
  // Does not test for an empty object. The table pairs it with canMoveOrder of the same direction,
  // which does.
  w.selected<DReportObject>().moveObjectOrder(direction);
}
template <VRObjectMoveDirection direction>
static bool canMoveOrder(DesignWindow& w) {
  const auto object = w.selected<DReportObject>();
  // Depends on the direction as well as on the object: one that may go forward need not be able to
  // go back.
  return object && object.canMoveObjectOrder(direction);
}

// ---- Looks

static bool hasFont(DesignWindow& w) {
  // Must be true before chooseFont runs, since that reads the font without testing it.
  return selectedFont(w).has_value();
}

// The dialog takes the size as whole pixels, to which few sizes in points come out exactly. So the font gets
// a size from it only if the user has changed that.
static void chooseFont(DesignWindow& w) {
  // Pixels and points of an inch, and units of FONTDESC::size in a point.
  constexpr int kPixels = 96, kPoints = 72, kCurrencyUnits = 10000;
  const FONTDESC before = *selectedFont(w);
  // A negative height means the height of the characters and not of the cell. The size is
  // multiplied before it is divided, so the fraction is lost only at the end: 10 points are 100000
  // units, which gives 133333 after the division by 72 and then -13 pixels.
  const LOGFONT shown{.height = int32_t(-before.size.value * kPixels / kPoints / kCurrencyUnits),
                      .weight = before.weight,
                      .italic = before.italic,
                      .underline = before.underline,
                      .strikeOut = before.strikethrough,
                      .faceName = before.name};
  CFontDialog dialog(shown, &w);
  if (dialog.DoModal() != IDOK) return;
  const LOGFONT& chosen = dialog.GetCurrentFont();
  // Starts from the old font, so whatever the dialog has no value for stays equal and does not
  // count as a change.
  FONTDESC font = before;
  font.name = chosen.faceName;
  // Adding half of kPixels rounds to whole points: 16 pixels give (1152 + 48) / 96 = 12 points,
  // stored as 120000. The comparison matters for sizes such as 10.5 points: they are shown as 14
  // pixels, which would come back as (1008 + 48) / 96 = 11 points although the user left the size
  // alone.
  if (chosen.height != shown.height)
    font.size.value = (int64_t(-chosen.height) * kPoints + kPixels / 2) / kPixels * kCurrencyUnits;
  font.weight = int16_t(chosen.weight);
  font.italic = chosen.italic;
  font.underline = chosen.underline;
  font.strikethrough = chosen.strikeOut;
  // `before` is the font of the first object. If the user only makes it bold, just the weight
  // differs, and the other selected objects keep their own names and sizes.
  changeFont(w, before, font);
}

// Tells the style of the first font in the selection, for the check mark and for toggleStyle. No
// font means not set.
template <VRChangeFontStyle style>
static bool hasStyle(DesignWindow& w) {
  constexpr int16_t kBoldFrom = 600;
  const auto font = selectedFont(w);
  if (!font) return false;
  // Weight is a number and not a flag: 700 counts as bold, 400 does not. The last branch takes any
  // style other than bold and italic as underline, so a further style needs a branch of its own.
  return style == vrCFSBold     ? font->weight >= kBoldFrom
         : style == vrCFSItalic ? font->italic
                                : font->underline;
}
template <VRChangeFontStyle style>
static void toggleStyle(DesignWindow& w) {
  // The first font decides for all: if the first of two objects is bold and the second is not,
  // bold is switched off for both.
  setFontStyle(w, style, !hasStyle<style>(w));
}

template <VRAlignment alignment>
static bool isAligned(DesignWindow& w) {
  // An empty optional equals no alignment, so without an answer none of the four entries is
  // checked.
  return selectedAlignment(w) == alignment;
}
template <VRAlignment alignment>
static void align(DesignWindow& w) {
  setAlignment(w, alignment);
}

// ---- The field that is selected in the edited text

static bool isFieldInText(DesignWindow& w) {
  // The order matters: the design of the text is asked for only while a text is being edited.
  return isTextEdited(w) && designOfText(w).hasEmbeddedFieldSelected();
}

// Changes the width by `twips`, a negative number making the field narrower. The design reports
// the field in pixels but takes its width in twips, so the present width is measured, converted,
// and then changed.
template <int32_t twips>
static void widenFieldInText(DesignWindow& w) {
  const DTextObject text = designOfText(w);
  Surface& surface = *w.surface();
  const Scale& scale = surface.scale();
  // Where the content of the edited object lies on the surface, in pixels at the present scale.
  const Rect area = surface.pixelsOf(surface.bands().contentOf(editedText(w)->object()));
  // The field is measured at the zoom that the editor knows, which may be an older one.
  text.handleOnScroll(scale.numerator, scale.denominator, area.left, area.top, area.right, area.bottom);
  Rect field;
  text.getSelectedEmbededFieldRect(field.left, field.top, field.right, field.bottom);
  // The same scale that was just passed to the editor turns the pixels back into twips; another
  // one would give a wrong width.
  const int32_t width = scale.toTwips(field.width()) + twips;
  // A step that would leave nothing is ignored: from 100 twips, narrowing by 120 gives -20.
  // Exactly 0 must be kept out too, because fitFieldInText uses it to ask for a width that follows
  // the value.
  if (width > 0) text.changeEmbeddedFieldSize(width);
}

static void fitFieldInText(DesignWindow& w) {
  constexpr int32_t kAsShown = 0;  // no width of its own: the field takes what its value needs
  designOfText(w).changeEmbeddedFieldSize(kAsShown);
}

// ---- Sections

static client::Area areaOfSection(DesignWindow& w) {
  // Needs a surface; callers that may run without one test for it first.
  return w.surface()->section().Parent();
}
static bool isGroupSection(DesignWindow& w) {
  // Deleting a group starts from one of its sections, so the command is offered only there.
  return w.surface() && isOfGroup(w.surface()->section());
}
// Calls a method of DSection without arguments on the surface's current section. It does not test
// for a surface.
template <auto member>
static void callSection(DesignWindow& w) {
  (w.surface()->section().as<DSection>().*member)();
}
static bool hasSectionBelow(DesignWindow& w) {
  if (!w.surface()) return false;
  const client::Sections sections = areaOfSection(w).Sections();
  // With three sections in the area, sections[3] is the last one and has nothing to merge with.
  // Sections of the next area do not count.
  return w.surface()->section() != sections[sections.Count()];  // Collections count from 1.
}
static bool isOneOfSeveral(DesignWindow& w) {
  // An area keeps at least one section: with one the answer is false, with two it is true.
  return w.surface() && areaOfSection(w).Sections().Count() > 1;
}

std::span<const Command> formatCommands() {
  // A twelfth of an inch, as an inch has 1440 twips. It is constexpr because it is a template
  // argument below, once as it is and once negated.
  constexpr int32_t kWidthStep = 120;  // twips
  // Built once and kept, since the returned span refers to it. Nothing about the selection may be
  // stored here; the functions ask the window each time.
  static const Command kCommands[] = {
      {.text = "&Format...",
       .run = formatObjects,
       .can = anySelected,
       .contexts = OfObjects | OfText,
       .key = "Ctrl+Enter"},
      {.text = "Fo&nt...", .run = chooseFont, .can = hasFont, .contexts = OfObjects | OfText},
      {.text = "&Bold",
       .run = toggleStyle<vrCFSBold>,
       .can = hasFont,
       .contexts = OfText,
       .key = "Ctrl+B",
       .picture = ToolPicture::Bold,
       .isChecked = hasStyle<vrCFSBold>},
      {.text = "&Italic",
       .run = toggleStyle<vrCFSItalic>,
       .can = hasFont,
       .contexts = OfText,
       .key = "Ctrl+I",
       .picture = ToolPicture::Italic,
       .isChecked = hasStyle<vrCFSItalic>},
      {.text = "&Underline",
       .run = toggleStyle<vrCFSUnderline>,
       .can = hasFont,
       .contexts = OfText,
       .key = "Ctrl+U",
       .picture = ToolPicture::Underline,
       .isChecked = hasStyle<vrCFSUnderline>},
      {""},
      {.text = "&Alignment|&Left",
       .run = align<vrLeftAlign>,
       .can = hasFont,
       .contexts = OfText,
       .picture = ToolPicture::AlignLeft,
       .isChecked = isAligned<vrLeftAlign>},
      {.text = "&Alignment|&Center",
       .run = align<vrHorCenterAlign>,
       .can = hasFont,
       .contexts = OfText,
       .picture = ToolPicture::AlignCenter,
       .isChecked = isAligned<vrHorCenterAlign>},
      {.text = "&Alignment|&Right",
       .run = align<vrRightAlign>,
       .can = hasFont,
       .contexts = OfText,
       .picture = ToolPicture::AlignRight,
       .isChecked = isAligned<vrRightAlign>},
      {.text = "&Alignment|&Justified",
       .run = align<vrJustified>,
       .can = hasFont,
       .contexts = OfText,
       .picture = ToolPicture::Justify,
       .isChecked = isAligned<vrJustified>},
      {""},
      {.text = "Field in Te&xt|&Format...",
       .run = dialogOfText<&DTextObject::formatEmbededField>,
       .can = isFieldInText,
       .contexts = OfText},
      {.text = "Field in Te&xt|&Wider",
       .run = widenFieldInText<kWidthStep>,
       .can = isFieldInText,
       .contexts = OfText},
      {.text = "Field in Te&xt|&Narrower",
       .run = widenFieldInText<-kWidthStep>,
       .can = isFieldInText,
       .contexts = OfText},
      {.text = "Field in Te&xt|Fit to &Content",
       .run = fitFieldInText,
       .can = isFieldInText,
       .contexts = OfText},
      {""},
      {.text = "&Highlighting...",
       .run = callSelected<&client::DFieldObject::changeHighlight>,
       .can = isSelected<&client::DFieldObject::canHighlight>,
       .contexts = OfObjects},
      {.text = "Summary &Operation...",
       .run = callSelected<&client::DFieldObject::editSummaryField>,
       .can = isSelected<&client::DFieldObject::isSummaryField>,
       .contexts = OfObjects},
      {""},
      {.text = "&Chart|&Expert...",
       .run = dialogOfSelected<&DReportObject::formatChart>,
       .can = isOf<vrGraphObject>,
       .contexts = OfObjects},
      {.text = "&Chart|&Type...",
       .run = dialogOfSelected<&DGraphObject::changePelmetChartType>,
       .can = isOf<vrGraphObject>,
       .contexts = OfObjects},
      {.text = "&Chart|&Options...",
       .run = dialogOfSelected<&DGraphObject::changePelmetChartOptions>,
       .can = isOf<vrGraphObject>,
       .contexts = OfObjects},
      {.text = "&Chart|&Grid Lines...",
       .run = dialogOfSelected<&DGraphObject::changePelmetChartGrid>,
       .can = isOf<vrGraphObject>,
       .contexts = OfObjects},
      {.text = "&Chart|&Viewing Angle...",
       .run = dialogOfSelected<&DGraphObject::changePelmetChartViewingAngle>,
       .can = is3DChart,
       .contexts = OfObjects},
      {.text = "&Chart|T&itles...",
       .run = dialogOfSelected<&DGraphObject::changePelmetChartTitle>,
       .can = isOf<vrGraphObject>,
       .contexts = OfObjects},
      {.text = "Cross-&Tab...",
       .run = dialogOfSelected<&DReportObject::formatCrossTab>,
       .can = isGrid,
       .contexts = OfObjects},
      {.text = "Subre&port|&Open",
       .run = [](DesignWindow& w) { w.openSubreport(w.selected<client::SubreportObject>()); },
       .can = isOf<vrSubreportObject>,
       .contexts = OfObjects},
      {.text = "Subre&port|&Links...",
       .run = dialogOfSelected<&DSubreportObject::updateSubreportLinks>,
       .can = isOf<vrSubreportObject>,
       .contexts = OfObjects},
      {.text = "Subre&port|&Reimport",
       .run = callSelected<&DSubreportObject::ReimportSubreport>,
       .can = isSelected<&DSubreportObject::canReimportSubreport>,
       .contexts = OfObjects},
      {""},
      {.text = "O&rder|Bring to &Front",
       .run = moveOrder<vrMoveToFront>,
       .can = canMoveOrder<vrMoveToFront>,
       .contexts = OfObjects},
      {.text = "O&rder|Send to &Back",
       .run = moveOrder<vrMoveToBack>,
       .can = canMoveOrder<vrMoveToBack>,
       .contexts = OfObjects},
      {.text = "O&rder|Bring For&ward",
       .run = moveOrder<vrMoveForward>,
       .can = canMoveOrder<vrMoveForward>,
       .contexts = OfObjects},
      {.text = "O&rder|Send Back&ward",
       .run = moveOrder<vrMoveBackward>,
       .can = canMoveOrder<vrMoveBackward>,
       .contexts = OfObjects},
      {""},
      {.text = "&Section|&Format...",
       .run = [](DesignWindow& w) { w.design().formatSections(w.surface()->section()); },
       .contexts = OfSection},
      {.text = "&Section|&Suppress (No Drill-Down)",
       .run = callSection<&DSection::showHideSection>,
       .contexts = OfSection,
       .isChecked =
           [](DesignWindow& w) {
             // Suppressing belongs to this one section, unlike the hiding below, which belongs to
             // the area.
             return w.surface()->section().Suppress();
           }},
      {.text = "&Section|&Hide Area (Drill-Down OK)",
       .run = [](DesignWindow& w) { areaOfSection(w).as<client::DArea>().showHideArea(); },
       .contexts = OfSection,
       .isChecked =
           [](DesignWindow& w) {
             // Read from the area, so the mark is the same for each section in it.
             return areaOfSection(w).HideForDrillDown();
           }},
      {.text = "&Section|&Insert Below",
       .run = callSection<&DSection::insertSectionBelow>,
       .contexts = OfSection},
      {.text = "&Section|&Merge with Next",
       .run = callSection<&DSection::mergeSectionBelow>,
       .can = hasSectionBelow,
       .contexts = OfSection},
      {.text = "&Section|&Delete",
       .run = callSection<&DSection::deleteSection>,
       .can = isOneOfSeveral,
       .contexts = OfSection},
      {.text = "&Section|Delete &Group",
       .run = [](DesignWindow& w) { w.design().deleteGroupByGroupSection(w.surface()->section()); },
       .can = isGroupSection,
       .contexts = OfSection},
  };
  // The array converts to a span that carries its length, so an added entry needs no count to be
  // changed.
  return kCommands;
}
