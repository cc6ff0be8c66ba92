// The library that spells amounts stays once it is loaded, so no other test of this program may need it gone.
#include "formula/ufl/library_folder.h"
#include "support/formula_outcome.h"

using namespace vr;

TEST_CASE_FIXTURE(LibraryFolders, "ToWords hands the amount and its decimals to the library") {
  const WithoutOwnLibraries without;
  TestHost host;
  host.addField("t.n", FLRunValue::Number(FLValueScale(12.5)));
  auto outcome = [&](const char* text) {
    return outcomeOf(host.addFormula(text));
  };

  CHECK(outcome("ToWords({t.n})") == "Cannot find \"VRXLAT32.DLL\".");
  install("old_functions", second, "vrxlat32.so");
  CHECK(outcome("ToWords({t.n})") == "\"VRXLAT32.DLL\" is damaged.");

  install("plain_words", first, "VRXlat32.so");
  const std::pair<const char*, std::string> cases[] = {
      {"ToWords({t.n})", "12.5 € to 2 places"},
      {"ToWords($3, 0)", "3 € to 0 places"},
      {"ToWords({t.n}, 11)", "The number of decimal places is too large or not an integer."},
      {"ToWords(-{t.n})", "null"},  // the library has no words for it
  };
  for (auto& [text, result] : cases) CHECK(outcome(text) == result);
}
