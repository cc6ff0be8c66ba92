/*
 * Checks how the parts and objects of a report get unique names for XML. A report keeps a set of
 * taken names beside the names in its tags; assigning fills both, registering rebuilds the set
 * from the tags, and clearing empties both. The tables compare fixed names with names derived from
 * the objects.
 */
#include "report/definition/xml_names.h"

#include "report/bands/bands_report.h"
#include "report/objects/blob_object.h"
#include "support/format_pages.h"

using namespace vr;

TEST_CASE("A name that is taken gets a number") {
  // The number starts at how many taken names begin with the text and goes up until one is free.
  // With Field and Field_2 taken that is 2, which is in use, so Field_3 results.
  const struct {
    std::vector<std::string> taken;
    const char* text;
    bool clean;
    const char* name;
  } cases[] = {
      {{"Fields"}, "Field", false, "Field"},
      {{"Field"}, "Field", false, "Field_1"},
      {{"Field", "Field_1"}, "Field", false, "Field_2"},
      {{"Fields", "Field", "Group"}, "Field", false, "Field_2"},  // all that begin alike count
      {{"Field", "Field_2"}, "Field", false, "Field_3"},
      {{}, "Order Date:2", true, "OrderDate"},
      {{}, "Größe (m.-_)", true, "Größem.-_"},
      {{}, "a b:c", false, "a b:c"},
      {{""}, "#?", true, "_1"},
  };
  for (auto& c : cases) {
    BandsReport report;
    for (const std::string& name : c.taken) CHECK(AddXmlName(report.definition(), name));
    CHECK(MakeUniqueXmlName(report.definition(), c.text, c.clean) == c.name);
    // Making a name does not reserve it; only adding or registering does.
    CHECK(IsXmlNameFree(report.definition(), c.name));
  }
}

TEST_CASE("All parts of a report are named for XML") {
  const struct {
    bool fromObjects;
    const char* names;
  } cases[] = {
      {false, "FormattedReport FormattedAreaPair- FormattedArea- FormattedSection- FormattedSection Frame- "},
      {true, "Report PageArea- PageHeader- PageHeader_1- Details_1 Frame- "},
  };
  for (auto& c : cases) {
    BandsReport report;
    report->settings.xmlNamesFromObjects = c.fromObjects;
    RDXmlTag& box = *report.addBox(report.details(), {}, report.details(), {10, 10}).GetXmlTag();
    // A name given beforehand survives the assignment, although the tag ends up suppressed.
    box.name = "Frame";
    RDSection& header = report.section("PH");
    auto names = [&] {  // "-": suppressed
      std::string all;
      for (RDXmlTag* tag :
           {&report->GetXmlTag(), &header.GetAreaPair()->GetXmlTag(), &header.GetArea()->GetXmlTag(),
            &header.GetXmlTag(), &report.details().GetXmlTag(), &box})
        all += tag->name + (tag->suppressed ? "- " : " ");
      return all;
    };
    // The second pass must not take the names of the first for foreign ones, or numbers would pile
    // up.
    for (int pass = 0; pass < 2; ++pass) {
      AssignXmlNames(report.definition());
      CHECK(names() == c.names);
    }
    box.name = "Border";
    // The box was renamed behind the set's back, so this drops Frame and takes in Border.
    RegisterXmlNames(report.definition());
    CHECK((IsXmlNameFree(report.definition(), "Frame") && !AddXmlName(report.definition(), "Border")));
    ClearXmlNames(report.definition());
    // Six empty names, and no tag is suppressed any more.
    CHECK(names() == "      ");
    CHECK(IsXmlNameFree(report.definition(), "Border"));
  }
}

TEST_CASE("An object that shows a field is named after it, or after what kind of value that has") {
  const struct {
    bool fromObjects;
    std::vector<std::string> names;
  } cases[] = {
      {false, {"FormattedPicture", "FormattedField", "FormattedField", "FormattedField"}},
      {true, {"Orders.Photo", "Orders.Id", "Field", "Field_1"}},  // the last two are called "%" and "#"
  };
  for (auto& c : cases) {
    FormatReport report;
    report.definition().settings.xmlNamesFromObjects = c.fromObjects;
    report.add(std::make_unique<RDBlobFieldObject>(&report.details(), &report.field("Orders.Photo")));
    report.addField("Orders.Id");
    // Neither character can stand in an XML name, so nothing is left of these and the kind of
    // value names them, numbered from the second on.
    for (const char* name : {"%", "#"})
      report.add(
          std::make_unique<RDFieldObject>(&report.details(), &report.addFormula(name, "1"), report.font()));
    for (int pass = 0; pass < 2; ++pass) {
      AssignXmlNames(report.definition());
      std::vector<std::string> names;
      for (auto& object : report.details().GetObjects()) names.push_back(object->GetXmlTag()->name);
      CHECK(names == c.names);
    }
  }
}
