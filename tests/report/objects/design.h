// A report whose details hold an object of every kind.
#pragma once
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "platform/draw/bitmap.h"
#include "report/formats/border.h"
#include "report/objects/blob_object.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/objects/ole_object.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "report/text/text_object.h"
#include "support/test_report.h"

namespace vr {

// A fixture for the object tests: the helpers put objects into the details section, which then
// owns them, and describe turns an object into text, so that objects of two reports can be
// compared without their addresses.
struct Design : TestReport {
  using TestReport::TestReport;

  LogicalFont* font() const {
    return GetNewObjectFont(*definition().GetFontManager(), NewObjectFontSlot::Field);
  }
  RDSection& reportFooter() const { return *definition().GetSection(AreaKind::Report, 0, 0, false); }
  template <class T>
  T& add(std::unique_ptr<T> object) {
    // The cast relies on AddObject giving back the very object it took over, whose type is known
    // here to be T.
    return static_cast<T&>(details().AddObject(std::move(object)));
  }
  template <class T>
  T& first() const {
    // Takes the first match in the order of the section, derived classes included. With no match
    // it throws, so a caller gets a valid reference or none at all.
    for (auto& object : details().GetObjects())
      if (auto* found = dynamic_cast<T*>(object.get())) return *found;
    throw std::out_of_range("no such object");
  }
  template <class Change>
  static void editFormat(RDReportObject& object, Change change) {
    // The format is changed in a copy and handed back through SetObjectFormat, so the object
    // itself takes part in the change and can refuse it; must then reports the failure.
    RDReportObjectFormat format = *object.GetObjectFormat();
    change(format);
    must(object.SetObjectFormat(format));
  }
  static Bitmap picture() {
    Bitmap bitmap(40, 20);
    // One pixel off the centre, with four different bytes, gives away a picture that comes back
    // mirrored, shifted or with its channels exchanged.
    bitmap.row(3)[5] = 0xFF123456;
    return bitmap;
  }

  RDFieldObject& addField(RDFieldDefinition& shown) {
    auto& object = add(std::make_unique<RDFieldObject>(&details(), &shown, font(), Color{0x0000FF}));
    object.OnDefaultFormatsChanged();  // it takes those of the user
    object.SetRect({100, 0, 1600, 220});
    return object;
  }
  RDSubreportObject& addLinkedSubreport() {
    // The order matters: the subreport has to exist before the object can name its number, and the
    // parameter and the compared field have to be found before the link can join them to
    // Customers.Id of the main report.
    RDReportDefinition& subreport = addSubreport(document());
    must(subreport.FinishLoading());
    auto& object = add(std::make_unique<RDSubreportObject>(&details(), font(), Color{},
                                                           subreport.GetDocument()->GetSubdocumentNumber()));
    RDPromptingVarFieldDefinition* parameter = nullptr;
    RDFieldDefinition* compared = nullptr;
    // Both come from the field manager of the subreport; only the middle field of the link belongs
    // to the main report.
    must(subreport.GetFieldManager().AddParameterField("Customer", FieldType::Number, {}, parameter));
    must(subreport.GetFieldManager().FindFieldByName("Orders.Id", compared));
    SetSubreportLink(definition(), {parameter, &field("Customers.Id"), compared}, true, object);
    must(CheckSubreportLinks(definition()));
    return object;
  }

  void fill() {
    details().SetHeight(2000);
    RDFieldObject& net = addField(addFormula("Net", "{Orders.Amount} * 2"));
    // Other tests try to give this name to the text object, to see that it is still taken.
    net.SetName("NetAmount");
    editFormat(net, [&](RDReportObjectFormat& format) {
      format.edit().hyperlink = "https://example.org/é";
      format.SetFormula(ObjectAttribute::Suppress, &addFormula("Object_Visibility", "{Orders.Shipped}",
                                                               {FLFormulaKind::Format, kFlagAttribute}));
    });
    must(net.SetHighlightingConditions({HighlightCondition{.value1 = "100"}}));
    add(RDTextObject::CreateWithText(&details(), "Σύνολο 总计", font())).SetRect({1700, 0, 3000, 220});
    // The line begins in the details and ends in the report footer, so both sections are concerned
    // with it; the box below begins and ends in the details.
    add(std::make_unique<RDLineObject>(DrawingSpan{&details(), {50, 10}, &reportFooter(), {50, 90}},
                                       DrawingPen{3, 30}));
    add(std::make_unique<RDBoxObject>(DrawingSpan{&details(), {60, 20}, &details(), {900, 700}}, DrawingPen{},
                                      Color{0x00FF00}, false));
    auto& photo = add(std::make_unique<RDBlobFieldObject>(&details(), &field("Orders.Photo")));
    photo.SetPictureData(makeBlock(writePng(picture())));
    // Crop and scale work on the size of the picture, so this follows SetPictureData. Scales are
    // in thousandths: of the width 600, a crop of 30 leaves 570, which 2000 doubles to 1140.
    photo.ComputeCropScale({{30, 15, 0, 0}, 2000, 1500});
    OwnedOleItem item(new RDOleItem(document()));
    if (!item->CreateStaticFromDib(picture())) throw std::runtime_error("no picture");
    add(std::make_unique<RDOleObject>(&details(), std::move(item)));
  }

  // What a person would see of an object in the designer.
  static std::string describe(RDReportObject& object) {
    // Puts a blank before each number: 1500 and 220 give " 1500 220". The cast lets enumerations
    // through as well. At least one argument is needed, since a fold over + has no value for none.
    auto numbers = [](auto... all) {
      return ((" " + std::to_string(int64_t(all))) + ...);
    };
    const RDReportObjectFormat& format = *object.GetObjectFormat();
    const RDFormulaFieldDefinition* suppress = format.GetFormula(ObjectAttribute::Suppress);
    // The position is not part of the text, so a test that cares where an object lies has to
    // compare that itself.
    std::string text = object.GetName() + numbers(object.GetWidth(), object.GetHeight()) + format->hyperlink +
                       (suppress ? suppress->GetFormulaText() : "");
    if (auto* shown = object.GetFieldDefinition()) text += " " + shown->GetFormulaName();
    if (auto* look = object.GetFontColour(); look && object.IsFieldObject()) text += numbers((*look)->colour);
    if (auto* one = dynamic_cast<RDFieldObject*>(&object))
      text += numbers(one->GetHighlightingConditions().size());
    if (auto* one = dynamic_cast<RDTextObject*>(&object)) text += one->GetText();
    // The end section goes in by its abbreviation, as its address would differ between two
    // reports.
    if (auto* one = dynamic_cast<RDDrawingObject*>(&object))
      text += one->GetEndSection()->GetAbbreviation() +
              numbers(one->endPoint.x, one->endPoint.y, one->GetLineStyle(), one->GetLineThickness());
    if (auto* one = dynamic_cast<RDGraphicObject*>(&object))
      text += numbers(one->GetCropScale().crop.left, one->GetCropScale().scaleX, one->GetNaturalSize()->cx);
    return text;
  }
  std::vector<std::string> describeAll() const {
    std::vector<std::string> all;
    for (auto& object : details().GetObjects()) all.push_back(describe(*object));
    return all;
  }
};

}  // namespace vr
