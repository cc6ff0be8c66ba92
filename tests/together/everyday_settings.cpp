/*
 * Draws one change to a report and makes it, either a property set in a loop or something added or
 * removed. setInLoop chooses a kind of item, collects the items and hands them to set with the
 * table of that kind. There an entry, a number and a stride are drawn, and the entry's function
 * turns the number into whatever type the setter takes. What is not a property goes to build
 * instead. All choices come from the Chance that is passed in, in a fixed order, so an equal one
 * repeats the change on an equal report.
 */
#include "everyday_settings.h"

#include "client/Area.h"
#include "client/Areas.h"
#include "client/BoxObject.h"
#include "client/FieldDefinitions.h"
#include "client/FieldObject.h"
#include "client/GraphObject.h"
#include "client/LineObject.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/TextObject.h"
#include "platform/com/font.h"

namespace vr {
namespace everyday_settings {

using namespace client;

// One entry of the tables below. Setters take strings, flags, numbers and enumerations, and behind
// a plain function that takes a number they all fit into one table.
template <class Item>
struct Setting {
  const char* name;
  // Gets the value with the step already multiplied in.
  void (*set)(const Item&, uint32_t value);
  uint32_t step = 1;  // The value is one to four times as much.
};

// The type is taken from the setter, without const and reference, so that a setter for const
// std::string& counts as one for strings. The values 1 to 4 become the texts ",", "-", "EUR" and
// ".", or the flags true, false, true and false. With an even step a flag would be false each
// time, so flags and strings keep the step 1. Other types get the number by a cast, even if it
// names nothing in an enumeration; set passes over what is refused.
template <class Item, class Type>
void setValue(const Item& item, void (Item::*put)(Type) const, uint32_t value) {
  using Value = std::remove_cvref_t<Type>;
  constexpr const char* kSigns[] = {".", ",", "-", "EUR"};
  if constexpr (std::is_same_v<Value, std::string>)
    (item.*put)(kSigns[value % 4]);
  else if constexpr (std::is_same_v<Value, bool>)
    (item.*put)(value % 2);
  else
    (item.*put)(Value(value));
}
// The setter is a template argument and not a parameter, which makes each instance a function of
// its own whose address fits into Setting::set.
template <auto put, class Item>
void by(const Item& item, uint32_t value) {
  setValue(item, put, value);
}

// CURRENCY counts in ten-thousandths, so the value 1 gives (6 + 1) * 10,000, which is 7 points, in
// bold Verdana. The value 2 gives 8 points in Courier New, not bold but italic.
template <class Item>
void setFont(const Item& item, uint32_t value) {
  constexpr const char* kFaces[] = {"Arial", "Verdana", "Courier New"};
  item.setFont(OleCreateFontIndirect({.name = kFaces[value % 3],
                                      .size = CURRENCY{int32_t(6 + value) * 10'000},
                                      .weight = int16_t(value % 2 ? 700 : 400),
                                      .italic = value == 2})
                   .template as<IFontDisp>());
}

// Fields and texts have these setters in common, so the table is a template over the two. Steps
// are chosen with the fourfold value in mind: 4 * 0x3FFFFF is 0xFFFFFC, which still fits into the
// 24 bits of a colour. The place of an entry decides when it is drawn, so moving one changes what
// a seed does.
template <class Item>
constexpr Setting<Item> kOfBoth[] = {
    {"font", setFont<Item>},
    {"colour", by<&Item::setTextColor>, 0x300000},
    {"background", by<&Item::setBackColor>, 0x3FFFFF},
    {"border's colour", by<&Item::setBorderColor>, 0x40},
    {"line below", by<&Item::setBottomLineStyle>},
    {"line at the left", by<&Item::setLeftLineStyle>},
    {"shadow", by<&Item::setHasDropShadow>},
    {"left", by<&Item::setLeft>, 700},
    {"top", by<&Item::setTop>, 30},
    {"width", by<&Item::setWidth>, 600},
    {"height", by<&Item::setHeight>, 150},
    {"alignment", by<&Item::setHorAlignment>},
    {"growing", by<&Item::setCanGrow>},
    {"most lines", by<&Item::setMaxNumberOfLines>},
    {"duplicates", by<&Item::setSuppressIfDuplicated>},
    {"keeping together", by<&Item::setKeepTogether>},
    {"turning", by<&Item::setTextRotationAngle>},
    {"spacing", by<&Item::setCharacterSpacing>, 20},
    {"indent", by<&Item::setLeftIndent>, 50},
    {"hiding", by<&Item::setSuppress>},
};
// These setters belong to fields only, which is why setInLoop uses the table for FieldObject
// alone.
constexpr Setting<FieldObject> kOfFields[] = {
    {"decimals", by<&FieldObject::setDecimalPlaces>},
    {"decimal sign", by<&FieldObject::setDecimalSymbol>},
    {"rounding", by<&FieldObject::setRoundingType>, 3},
    {"thousands", by<&FieldObject::setThousandsSeparators>},
    {"thousands' sign", by<&FieldObject::setThousandSymbol>},
    {"negatives", by<&FieldObject::setNegativeType>},
    {"reversed sign", by<&FieldObject::setDisplayReverseSign>},
    {"leading zero", by<&FieldObject::setUseLeadingZero>},
    {"zeros", by<&FieldObject::setSuppressIfZero>},
    {"text for zero", by<&FieldObject::setZeroValueString>},
    {"currency", by<&FieldObject::setCurrencySymbolType>},
    {"currency's sign", by<&FieldObject::setCurrencySymbol>},
    {"system's defaults", by<&FieldObject::setUseSystemDefaults>},
    {"order of dates", by<&FieldObject::setDateOrder>},
    {"year", by<&FieldObject::setYearType>},
    {"month", by<&FieldObject::setMonthType>},
    {"day", by<&FieldObject::setDayType>},
    {"separator of dates", by<&FieldObject::setDateFirstSeparator>},
    {"hours", by<&FieldObject::setTimeBase>},
    {"truth", by<&FieldObject::setBooleanOutputType>},
};
// Heights run from 300 to 1200; the other entries but the background keep the step 1.
constexpr Setting<Section> kOfSections[] = {
    {"height", by<&Section::setHeight>, 300},
    {"background", by<&Section::setBackColor>, 0x3FFFFF},
    {"hiding", by<&Section::setSuppress>},
    {"blanks", by<&Section::setSuppressIfBlank>},
    {"keeping together", by<&Section::setKeepTogether>},
    {"underlaying", by<&Section::setUnderlaySection>},
    {"bottom", by<&Section::setPrintAtBottomOfPage>},
};
constexpr Setting<Area> kOfAreas[] = {
    {"group together", by<&Area::setKeepGroupTogether>},
    {"repeated header", by<&Area::setRepeatGroupHeader>},
    {"new page", by<&Area::setNewPageAfter>},
    {"page numbers", by<&Area::setResetPageNumberAfter>},
    {"copies", by<&Area::setCopiesToPrint>},
};
// Goes through set like the other tables, with the report as the only item of its list.
constexpr Setting<Report> kOfReport[] = {
    {"left margin", by<&Report::setLeftMargin>, 360},
    {"top margin", by<&Report::setTopMargin>, 360},
    {"orientation", by<&Report::setPaperOrientation>},
    {"paper", by<&Report::setPaperSize>},
    {"title", by<&Report::setReportTitle>},
    {"comments", by<&Report::setReportComments>},
};

// What an object refuses is passed over, as by programs that go on after an error.
template <class Item, size_t n>
std::string set(const std::vector<Item>& items, const Setting<Item> (&settings)[n], Chance& chance) {
  // The draws come in the order setting, value, stride. If the step is 700 and 2 is drawn, the
  // value is 3 * 700 = 2100.
  const Setting<Item>& setting = chance.any(settings);
  const uint32_t value = (1 + chance.below(4)) * setting.step;
  // With two or more items the stride is 1 to 3; a stride of 2 over five items reaches the indexes
  // 0, 2 and 4. With one item or none it is 1.
  const size_t every = 1 + chance.below(items.size() > 1 ? 3 : 1);
  // The try is the body of the loop, so a refusal costs one item and the loop goes on with the
  // next. Without items nothing is set, but the text is still returned.
  for (size_t i = 0; i < items.size(); i += every) try {
      setting.set(items[i], value);
    } catch (const Failure&) {
    }
  return setting.name + std::string(" ") + std::to_string(value) + " of every " + std::to_string(every);
}

// An object of another kind gives an empty Item, which is left out. Objects inside subreports are
// not looked for.
template <class Item>
std::vector<Item> objectsOf(const Report& report) {
  std::vector<Item> all;
  for (const Section& section : report.Sections())
    for (const Object& object : section.ReportObjects())
      if (const Item item = object.as<Item>()) all.push_back(item);
  return all;
}

void addChart(const Section& section) {
  const GraphObject chart = section.AddGraphObject(vrDetailGraph, 0, 0);
  chart.ConditionFields().Add("{sales.name}");
  chart.SummaryFields().Add("{sales.pieces}");
  chart.setTitle("Pieces");
}
// Expects what from 0 to 10, as setInLoop draws it.
void build(const Section& section, uint32_t what, int32_t left) {
  const Sections siblings = section.Parent().Sections();
  // An earlier change may have hidden the section, and then nothing of what is added would show.
  section.setSuppress(false);
  switch (what) {
    case 0: section.AddTextObject("Added", left, 50); break;
    case 1: section.AddFieldObject("{sales.price}", left, 0); break;
    case 2: section.AddSpecialVarFieldObject(vrSVTPageNumber, left, 0); break;
    case 3: section.AddLineObject(0, 20, 3000 + left, 20).setLineThickness(20); break;
    case 4: section.AddBoxObject(left, 10, 3000 + left, 200).setFillColor(0xFFFF00); break;
    case 5: section.AddSummaryFieldObject("{sales.price}", vrSTAverage, left, 0); break;
    case 6: section.AddUnboundFieldObject(vrNumberField, left, 0).SetUnboundFieldSource("{sales.id}"); break;
    case 7: addChart(section); break;
    case 8: siblings.Add().setHeight(300); break;
    case 9:
      // Positions count from 1, so Count() is the last section. An area keeps at least one.
      if (siblings.Count() > 1) siblings.Delete(siblings.Count());
      break;
    case 10:
      // Goes backwards, because each deletion moves the later objects down by one. Of four objects
      // 4, 3 and 2 go, and the first stays.
      for (int32_t i = section.ReportObjects().Count(); i > 1; --i) section.DeleteObject(i);
  }
}

}  // namespace everyday_settings

// Of ten draws 0 to 7 set a property, with fields taking four of them, and 8 and 9 leave the
// switch and build something.
std::string setInLoop(const client::Report& report, Chance& chance) {
  using namespace everyday_settings;
  std::vector<Section> sections;
  for (const Section& section : report.Sections()) sections.push_back(section);
  switch (chance.below(10)) {
    case 0:
    case 1: return "fields' " + set(objectsOf<FieldObject>(report), kOfBoth<FieldObject>, chance);
    case 2:
    case 3: return "fields' " + set(objectsOf<FieldObject>(report), kOfFields, chance);
    case 4: return "texts' " + set(objectsOf<TextObject>(report), kOfBoth<TextObject>, chance);
    case 5: return "sections' " + set(sections, kOfSections, chance);
    case 6: {
      std::vector<Area> areas;
      for (const Area& area : report.Areas()) areas.push_back(area);
      return "areas' " + set(areas, kOfAreas, chance);
    }
    case 7: return "report's " + set(std::vector{report}, kOfReport, chance);
  }
  // Needs a report with at least one section.
  const Section section = sections[chance.below(sections.size())];
  const uint32_t what = chance.below(11);
  // The distance from the left is a multiple of 500, from 0 to 7500.
  build(section, what, 500 * int32_t(chance.below(16)));
  return "build " + std::to_string(what) + " in " + section.Name();
}

}  // namespace vr
