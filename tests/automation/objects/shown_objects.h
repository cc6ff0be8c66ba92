// Objects in the details of a new report, as clients have them.
#pragma once
#include "framework/draw/font_manager.h"
#include "framework/objects/automation_error.h"
#include "report/bands/layout_edits.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/text/text_object.h"
#include "support/client.h"
#include "support/test_report.h"

namespace vr {

// A report with one object of type T in its details, and the client's view of that object. Tests
// can so change it through `client` and check the result on `object` directly.
template <class T>
struct ShownObject {
  // The order of these members matters, since they are initialized as declared: the object is
  // inserted into the finished report, and the client is made from the object.
  TestReport report;
  T& object;
  NamedClient client{object};

  // `make` gets the report.
  explicit ShownObject(const std::function<std::unique_ptr<T>(TestReport&)>& make,
                       Rect rect = {0, 0, 1000, 200})
      : object(static_cast<T&>(InsertObject(report.definition(), make(report), report.details(), rect))) {}

  // INT32_MIN stands for a value that does not convert to a number, so a comparison with an
  // expected value fails instead of passing by chance.
  int32_t number(const char* property) const {
    Variant value = client(property);
    return value.changeType(VT_I4) == S_OK ? value.lVal : INT32_MIN;
  }
  // What is set in `handler` lasts until the report is printed.
  void print(const std::function<void()>& handler, const std::function<void()>& afterwards) {
    report.details().EnterFormatting();
    {
      // The scope closes before `afterwards` runs, but formatting goes on until LeaveFormatting.
      // `afterwards` therefore sees what the handler set, outside of the event.
      const RDSection::FormatEventScope event(report.details());
      handler();
    }
    afterwards();
    report.details().LeaveFormatting();
  }
};

struct PropertyPut {
  const char* property;
  int32_t value;
  HRESULT status;
  int32_t after;
};
// Reads the property back after refused puts too, so `after` is the earlier value in such a row.
// Rows build on each other and cannot be reordered freely.
void checkPuts(const auto& shown, std::initializer_list<PropertyPut> puts) {
  for (auto& put : puts) {
    CAPTURE(std::string(put.property));
    CAPTURE(put.value);
    CHECK(shown.client.put(put.property, put.value) == put.status);
    CHECK(shown.number(put.property) == put.after);
  }
}

// 200 twips are 10 points.
inline LogicalFont* arial(const TestReport& report) {
  return report.definition().GetFontManager()->GetFont({.face = "Arial", .size = 200});
}

// `text` is the source of a formula, not what is shown: "5" gives a number, while a string needs
// its own quotes, as in "'Total'".
struct ShownField : ShownObject<RDFieldObject> {
  explicit ShownField(std::string text)
      : ShownObject([&](TestReport& report) {
          return std::make_unique<RDFieldObject>(&report.details(),
                                                 &report.addFormula("Shown", std::move(text)), arial(report));
        }) {}
};

struct ShownText : ShownObject<RDTextObject> {
  explicit ShownText(std::string_view text)
      : ShownObject([&](TestReport& report) {
          return RDTextObject::CreateWithText(&report.details(), text, arial(report));
        }) {}
};

}  // namespace vr
