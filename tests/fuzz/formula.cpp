// Any text compiles, or is refused, without harm. What compiles runs, and gives a value of its type.
//
// A formula is tried in both syntaxes, as it is and with every byte from 0x80 on standing for a word of the
// language, so that random changes give texts that mean something.
#include <cstdlib>

#include "formula/parse/formula_object.h"
#include "platform/base/text.h"
#include "support/formula_host.h"

using namespace vr;

namespace {

void must(bool holds) {
  if (!holds) abort();
}

std::vector<std::string> wordsOf(FLSyntax syntax) {
  std::vector<std::string> words(1);
  for (char c : FLFormulaObject::BuildKeywordList(syntax))
    c == ' ' ? static_cast<void>(words.emplace_back()) : words.back().push_back(c);
  return words;
}

// Such a byte chooses a word together with the byte behind it.
std::string withWords(std::string_view bytes, FLSyntax syntax) {
  static const std::vector<std::string> all[] = {wordsOf(FLSyntax::Vantrel), wordsOf(FLSyntax::Basic)};
  const auto& words = all[size_t(syntax)];
  std::string text;
  for (size_t i = 0; i < bytes.size(); ++i) {
    const auto first = uint8_t(bytes[i]);
    if (first < 0x80 || i + 1 == bytes.size())
      text += char(first & 0x7F);
    else
      text += " " + words[(first * 256u + uint8_t(bytes[++i])) % words.size()] + " ";
  }
  return text;
}

void addFields(TestHost& host) {
  using V = FLRunValue;
  const std::pair<const char*, V> fields[] = {
      {"n", V::Number(700)},
      {"big", V::Number(1e302)},
      {"c", V::Currency(-1050)},
      {"yes", V::Boolean(true)},
      {"d", V::Date(2451983)},
      {"nodate", V::Date(kNoDate)},
      {"t", V::Time(86399)},
      {"dt", V::DateTime({2451983, 50730})},
      {"day", V::DateTime({2451983, kNoTime})},
      {"clock", V::DateTime({kNoDate, 82800})},
      {"s", V::String("abcde")},
      {"u", V::String("größe€")},
      {"long", V::String(std::string(300, 'x'))},
      {"?span", V::Range(V::Number(500), V::Number(900))},
      {"?names", FLDefaultValue(FLValueType::StringArray)},
  };
  for (auto& [name, value] : fields) host.addField(name, value).set(value, TestField::Previous);
  host.addField("none", FieldType::Number);
  host.addField("memo", FieldType::PersistentMemo);
  host.addNamedFormula("@twice", "numberVar g; g := g + {n} * 2");
  host.addAlert("low").condition =
      &host.addFormula("{n} < 9", FLSyntax::Vantrel, FLFormulaKind::AlertCondition);
  host.valuesAvailable = true;
}

void run(std::string text, FLSyntax syntax) {
  TestHost host;
  host.caseSensitive = text.size() % 2;
  addFields(host);
  TestFormula& formula = host.addFormula(std::move(text), syntax, FLFormulaKind::Named, "@self");
  if (formula.Compile()) return must(!formula.IsCompiled());
  for (int record = 0; record < 2; ++record) {
    if (formula.evaluate()) continue;
    const FLRunValue& result = formula.GetResult();
    must(!result || FLTypeOfValue(result) == FLTypeOfField(formula.type));
    if (result.is(FLRunKind::String)) must(isValidText(result.text()) && result.length() < formula.length);
  }
  for (auto& field : host.fields) must(field->uses == 0);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  for (FLSyntax syntax : {FLSyntax::Vantrel, FLSyntax::Basic}) {
    const std::string plain = repairText(bytes), worded = withWords(bytes, syntax);
    run(plain, syntax);
    if (worded != plain) run(worded, syntax);
  }
  return 0;
}
