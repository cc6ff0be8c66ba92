// Reads any text as a typed value of each type, writes what comes out in each style, and takes the text for a
// picture.
#include "formula/builtins/picture.h"
#include "values/literal.h"
#include "values/typed_text.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view text(reinterpret_cast<const char*>(data), size);
  for (int32_t code = 0; code <= int32_t(FieldType::DateTime); ++code) {
    const ValueBytes value = FLValue::FromText(FieldType(code), text);
    for (auto style : {FLLiteralStyle::Entry, FLLiteralStyle::BasicEditor})
      FLValue::WriteFormulaLiteral(FieldType(code), value.data(), style);
  }
  FLParseAmount(text);

  std::string number = "1234.5", moment;
  FLFormatNumberPicture(text, ",", ".", number, "-€");
  FLFormatDateTimePicture(size >= sizeof(DateTime) ? valueAs<DateTime>(data) : DateTime{}, text, {"a", "p"},
                          moment);
  return 0;
}
