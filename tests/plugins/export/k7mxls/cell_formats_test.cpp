#include "plugins/export/k7mxls/cell_formats.h"

#include "model/enums.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("A currency symbol is only a text in a cell's format, whatever it has in it") {
  constexpr std::pair<const char*, const char*> kSymbols[] = {{"kr;", R"("kr;")"},
                                                              {"a\"b", R"("a"\""b")"},
                                                              {"a\\", R"("a"\\"")"},
                                                              {"a\001b", R"("a b")"},
                                                              {"\377", "\"\uFFFD\""}};
  for (const auto& [symbol, literal] : kSymbols) {
    ExportNumberFormat number{};
    number.currencySymbolType.value = vrCSTFloatingSymbol;
    number.currencySymbol.value = symbol;
    CHECK(numberFormatOf(number).code.starts_with(std::string(literal) + "0;"));
  }
}
