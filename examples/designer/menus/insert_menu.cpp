#include "client/CrossTabObject.h"
#include "client/DFieldObject.h"
#include "client/DSection.h"
#include "designer/menus/menus.h"

using namespace vr;
using client::DFieldObject;
using client::DReport;
using client::DSection;

// ---- Totals of the selected field

template <auto insert>
static void total(DesignWindow& w) {
  (w.design().*insert)(w.selected<client::FieldObject>());
}

static void runningTotal(DesignWindow& w) {
  if (const auto field = w.selected<client::FieldObject>())
    w.design().insertRunningTotal(field);
  else
    w.design().newRunningTotalField(int32_t(w.handle()));
}

static void chart(DesignWindow& w) {
  w.design().insertChart(int32_t(w.handle()), w.selected<client::CrossTabObject>());
}

std::span<const Command> insertCommands() {
  static const Command kCommands[] = {
      {.text = "For&mula Field...", .run = dialog<&DReport::newFormula>},
      {.text = "&Parameter Field...", .run = dialog<&DReport::newParameterField>},
      {.text = "S&QL Expression Field...",
       .run = dialog<&DReport::newSQLExpressionField>,
       .can = is<&DReport::needSQLExpressions>},
      {.text = "&Running Total Field...", .run = runningTotal, .contexts = OfObjects},
      {""},
      {.text = "&Group...", .run = call<&DReport::insertGroup>},
      {.text = "&Subtotal...",
       .run = total<&DReport::insertSubtotal>,
       .can = isSelected<&DFieldObject::canBeSubtotalled>,
       .contexts = OfObjects},
      {.text = "Gr&and Total...",
       .run = total<&DReport::insertGrandTotal>,
       .can = isSelected<&DFieldObject::canBeGrandTotalled>,
       .contexts = OfObjects},
      {.text = "Summar&y...",
       .run = total<&DReport::insertSummary>,
       .can = isSelected<&DFieldObject::canBeSummarized>,
       .contexts = OfObjects},
      {""},
      {.text = "C&hart...", .run = chart},
  };
  return kCommands;
}
