/*
 * Builds the table of commands that put new things into a report. Some commands open a dialog of
 * the design at once, while others hand the surface something to be placed. For new fields the
 * dialog's result is not used: the list of the user's fields is taken before and after, and the
 * one that was added goes to the surface. Totals use the selected field if there is one and
 * otherwise pass an empty one on to the design.
 */
#include <algorithm>

#include "client/CrossTabObject.h"
#include "client/DFieldObject.h"
#include "client/DSection.h"
#include "designer/fields/field_kinds.h"
#include "designer/menus/menus.h"
#include "designer/surface/inserting.h"

using namespace vr;
using client::DFieldObject;
using client::DReport;
using client::DSection;

// ---- New fields. Whoever makes one by this menu wants it on the page: the next click places it.

// The fields that the user has made. They are those that he can delete.
static std::vector<client::FieldDefinition> madeFields(const client::Report& report) {
  // Kinds without a `remove` function are passed over, so their fields are never taken for newly
  // made ones.
  std::vector<client::FieldDefinition> fields;
  for (const FieldKind& kind : fieldKinds())
    if (kind.remove)
      for (const ListedField& listed : kind.list(report)) fields.push_back(listed.offer.field);
  return fields;
}

template <auto member>
static void newField(DesignWindow& w) {
  // Must be read before the dialog opens, since it is what the later list is compared with.
  const std::vector<client::FieldDefinition> before = madeFields(w.report());
  dialog<member>(w);
  // The first field that was not there before is placed, and the function ends. If the user
  // cancels, both lists are equal and nothing is placed. An edited old field is not placed either,
  // as long as it still equals its former self.
  for (const client::FieldDefinition& field : madeFields(w.report()))
    if (std::ranges::find(before, field) == before.end()) return insertField(*w.surface(), {field, {}});
}

// ---- Totals of the selected field, or else of one that the user chooses

template <auto canBeTotalled>
static bool canTotal(DesignWindow& w) {
  // A selected field must itself allow this kind of total. Without one the report decides, through
  // the same question for all three kinds.
  return w.selected<DFieldObject>() ? isSelected<canBeTotalled>(w) : is<&DReport::enableInsertSummary>(w);
}

// The field may be empty here, which canTotal permits; the design's method then has to do without
// one.
template <auto insert>
static void total(DesignWindow& w) {
  (w.design().*insert)(w.selected<client::FieldObject>());
}

static void runningTotal(DesignWindow& w) {
  // A selected field goes straight to the design. Without one the total is made like any other new
  // field, and newField then gives it to the surface for placing.
  if (const auto field = w.selected<client::FieldObject>())
    w.design().insertRunningTotal(field);
  else
    newField<&DReport::newRunningTotalField>(w);
}

// Makes a chart of the selected cross-tab, if there is one.
static void chart(DesignWindow& w) {
  // May be empty, and is passed on even then: a chart does not need a cross-tab.
  const auto shown = w.selected<client::CrossTabObject>();
  // The chart is made inside the surface's insert, as a function that it calls, and not directly
  // from the menu.
  w.surface()->insert([&] { w.design().insertChart(int32_t(w.handle()), shown); });
}

// ---- What a click or a drag then places

template <void (*insert)(Surface&)>
static void place(DesignWindow& w) {
  // Turns a function that takes a surface into one that takes the window, as the table needs. A
  // surface must be shown.
  insert(*w.surface());
}
// The value type is fixed at compile time, so each entry for an unbound field gets a plain
// function without any state.
template <VRFieldValueType type>
static void placeUnbound(DesignWindow& w) {
  insertUnboundField(*w.surface(), type);
}

std::span<const Command> insertCommands() {
  // Entries with `contexts` name where else they fit: totals and running totals with objects, text
  // from a file with an edited text.
  static const Command kCommands[] = {
      {.text = "&Text Object", .run = place<insertText>},
      {.text = "Text from &File...",
       .run = dialogOfText<&client::DTextObject::insertFromFile>,
       .can = isTextEdited,
       .contexts = OfText},
      {.text = "&Unbound Field|&Text", .run = placeUnbound<vrStringField>},
      {.text = "&Unbound Field|&Number", .run = placeUnbound<vrNumberField>},
      {.text = "&Unbound Field|&Currency", .run = placeUnbound<vrCurrencyField>},
      {.text = "&Unbound Field|&Boolean", .run = placeUnbound<vrBooleanField>},
      {.text = "&Unbound Field|&Date", .run = placeUnbound<vrDateField>},
      {.text = "&Unbound Field|T&ime", .run = placeUnbound<vrTimeField>},
      {.text = "&Unbound Field|Date and Ti&me", .run = placeUnbound<vrDateTimeField>},
      {""},
      {.text = "For&mula Field...", .run = newField<&DReport::newFormula>},
      {.text = "&Parameter Field...", .run = newField<&DReport::newParameterField>},
      {.text = "S&QL Expression Field...",
       .run = newField<&DReport::newSQLExpressionField>,
       .can = is<&DReport::needSQLExpressions>},
      {.text = "&Running Total Field...", .run = runningTotal, .contexts = OfObjects},
      {""},
      {.text = "&Group...", .run = call<&DReport::insertGroup>},
      {.text = "&Subtotal...",
       .run = total<&DReport::insertSubtotal>,
       .can = canTotal<&DFieldObject::canBeSubtotalled>,
       .contexts = OfObjects},
      {.text = "Gr&and Total...",
       .run = total<&DReport::insertGrandTotal>,
       .can = canTotal<&DFieldObject::canBeGrandTotalled>,
       .contexts = OfObjects},
      {.text = "Summar&y...",
       .run = total<&DReport::insertSummary>,
       .can = canTotal<&DFieldObject::canBeSummarized>,
       .contexts = OfObjects},
      {""},
      {.text = "&Cross-Tab...", .run = place<insertCrossTab>},
      {.text = "C&hart...", .run = chart},
      {.text = "Su&breport...",
       .run = [](DesignWindow& w) { insertSubreport(*w.surface(), w.file().project()); },
       .can = showsMainReport},
      {.text = "&Line", .run = place<insertLine>},
      {.text = "Bo&x", .run = place<insertBox>},
      {.text = "P&icture...", .run = place<insertPicture>},
      {.text = "&Object...", .run = place<insertOleObject>},
      {.text = "Hyperlin&k...", .run = place<insertHyperlink>, .can = showsMainReport},
  };
  return kCommands;
}
