/*
 * Gives a number parameter ranges of values and checks how they read on a page and in exported
 * files. The fixture puts the parameter into the details twice, as a field object and as an
 * element of a text object, so one page shows both forms. Values go in through the client handle
 * or straight into the report's current values, and have to be there before the page or the export
 * is made. Ranges add up within a fixture, so each case starts with a new one.
 */
#include "automation/parameters/current_values.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/Report.h"
#include "report/text/field_element.h"
#include "report/text/text_object.h"
#include "support/exported_file.h"
#include "support/folder.h"
#include "support/handles.h"
#include "viewed.h"

using namespace vr;

namespace {

// The parameter beside each item: as a field, and within a text.
struct Rates : Viewed<Book> {
  Rates() : Viewed<Book>(std::vector<std::string>{"a1"}) {
    RDPromptingVarFieldDefinition& rates = report.addParameter(
        "Rates", FieldType::Number, {.multipleValues = true, .discreteValues = false, .rangeValues = true});
    const RDFieldObject& field = Book::show(details(), rates);
    auto text = std::make_unique<RDTextObject>(&details());
    // Stands one column to the right of the field with the same size, so its words follow those of
    // the field when the page is read.
    text->SetPosition({field.GetPosition().x + kWidth, 0});
    text->SetSize(field.GetSize());
    text->AddParagraph(std::make_unique<RDParagraph>())
        .AddElement(makeRef<RDFieldElement>(
            rates, report.definition().GetFontManager()->GetFont({.face = "Arial", .size = 200})));
    text->RebuildFieldIndex();
    details().AddObject(std::move(text));
    setUp(5);
  }
  void give(double from, double to, int info) {
    // The client counts parameters from 1, while the field manager used in open() counts from 0.
    // Both reach the same parameter.
    client.ParameterFields()[1].AddCurrentRange(from, to, VRRangeInfo(info));
  }
  // As people can in the dialog.
  void open() {
    // The values are found as const, so the cast is needed to change them in place. Earlier ranges
    // are removed first, and the null ends go with the two flags that say there is no bound.
    auto& values = const_cast<DSPromptingVarValue&>(
        *FindCurrentValues(*report.definition().GetFieldManager().GetParameterField(0)));
    values.RemoveAllValues();
    must(values.AddRange(nullptr, nullptr, vrRangeNoLowerBound | vrRangeNoUpperBound));
  }
  const client::Report client = handleOf<client::Report>(report.document());  // The report lives as long.
};

}  // namespace

TEST_CASE("A parameter of ranges shows both ends of each, as a field and within a text") {
  constexpr int kBoth = vrRangeIncludeLowerBound | vrRangeIncludeUpperBound;
  // The field shows two decimals and the text none. Equal ends are written once, so 3 to 3 is
  // "3.00", and an end without a bound becomes "..." whatever number was passed, like the 9 in the
  // third case.
  const struct {
    double from, to;
    int info;
    std::string inField, inText;
  } cases[] = {
      {1, 5, kBoth, "1.00 - 5.00", "1 - 5"},
      {3, 3, kBoth, "3.00", "3"},
      {2, 9, vrRangeIncludeLowerBound | vrRangeNoUpperBound, "2.00 - ...", "2 - ..."},
      {0, 5, vrRangeIncludeUpperBound | vrRangeNoLowerBound, "... - 5.00", "... - 5"},
      {100, 200, kBoth, "100.00 -  200.00", "100 - 200"},  // on two lines
  };
  for (const auto& test : cases) {
    Rates rates;
    rates.give(test.from, test.to, test.info);
    CHECK(rates.show(1) == "A a1 " + test.inField + " " + test.inText + " /A");
  }
  Rates rates;
  rates.give(1, 2, kBoth);
  rates.give(4, 4, kBoth);
  // Several ranges are joined by a comma, and 4 to 4 again shows a single number.
  CHECK(rates.show(1) == "A a1 1.00 -  2.00, 4.00 1 - 2, 4 /A");

  Rates any;
  any.give(1, 2, kBoth);
  any.open();
  // The range from 1 to 2 is gone, as open() replaces what was given before.
  CHECK(any.show(1) == "A a1 ... - ... ... - ... /A");
}

TEST_CASE("An export of values has the ranges of a parameter as the page does, and neither end alone") {
  const TestFolder folder;
  const struct {
    int info;
    std::string written;
  } cases[] = {{vrRangeIncludeLowerBound | vrRangeIncludeUpperBound, "1.00 - 5.00"},
               {vrRangeIncludeUpperBound | vrRangeNoLowerBound, "... - 5.00"}};
  for (const auto& test : cases)
    for (const VRExportFormatType format : {vrEFTCommaSeparatedValues, vrEFTRecordStyle, vrEFTXML}) {
      CAPTURE(format);
      Rates rates;
      // Both cases pass 1 and 5. In the second the flag drops the lower bound, so the file must
      // show "..." in place of the 1.
      rates.give(1, 5, test.info);
      exportTo(rates.client, format, folder / "rates");
      const std::string file = readFile(folder / "rates");
      CHECK(file.find(test.written) != file.npos);
    }
}
