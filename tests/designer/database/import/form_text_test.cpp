/*
 * Checks the reader of designer forms and of the binary data that lie beside them. DsrReadForm
 * turns the whole text into nested blocks of values, or gives nothing when the text is not
 * complete. DsrBinaryRef::Parse then takes a value such as "Sales.dsx":0004 as a file and an
 * offset, and its methods read a name or a picture from there.
 */
#include "designer/database/import/form_text.h"

#include "designer/database/import/companion_file.h"
#include "framework/files/temp_file.h"
#include "support/folder.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

std::string formWith(const std::string& lines) {
  return "VERSION 5.00\r\nBegin {78E93846-85FD-11D0-8487-00A0C90DC8A9} Sales\r\n" + lines + "\r\nEnd\r\n";
}

}  // namespace

TEST_CASE("Values of a form are read by their types") {
  // Numbers are read with the default 12 and flags with true, so 12 and true mean that no value
  // was found. A text that is no number gives 0 instead, not the default. Doubled quotes stand for
  // one, a note behind the value is dropped, and of two equal keys the last counts.
  const struct {
    std::string line, text;
    int32_t number;
    bool flag;
  } cases[] = {
      {"Key = \"Late   orders\"", "Late   orders", 0, false},
      {"Key = \"say \"\"no\"\" = 5\" 'a note", "say \"no\" = 5", 0, false},
      {"Key=   7500", "7500", 7500, true},
      {"Key = -1  'True", "-1", -1, true},
      {"Key = 0   'False", "0", 0, false},
      {"Key = tRUE", "tRUE", 0, true},
      {"Key = &H00C0FF&", "&H00C0FF&", 0xC0FF, true},
      {"Key = caf\xE9", "café", 0, false},
      {"Key = 1\nKey = 2", "2", 2, true},
      {"Key =", "", 12, true},  // Nothing stands there, so the default stays.
      {"Another Key = 3", "", 12, true},
  };
  for (const auto& one : cases) {
    CAPTURE(one.line);
    const auto form = DsrReadForm(formWith(one.line));
    REQUIRE(form);
    CHECK(form->Text("Key") == one.text);
    CHECK(form->Number("Key", 12) == one.number);
    CHECK(form->Flag("Key", true) == one.flag);
  }
  CHECK(DsrReadForm(formWith("Size = 8.25"))->Real("Size", 10) == 8.25);
}

TEST_CASE("Blocks nest, whatever they are called, and count by their numbers") {
  // The Height of the unknown inner block must not replace the 7 of Section1. The surplus
  // EndProperty must not close the form, or Width would be lost.
  const auto form =
      DsrReadForm(formWith("BeginProperty Section1 {A}\n"
                           "  BeginProperty Unknown\n    Height = 5\n  EndProperty\n\n"
                           "  Height = 7\n"
                           "EndProperty\n"
                           "BeginProperty Section0\nEndProperty\n"
                           "BeginProperty Section2\nEndProperty\n"
                           "EndProperty\n"
                           "Width = 9"));
  REQUIRE(form);
  CHECK(form->name == "Sales");
  CHECK(form->Number("Width") == 9);
  // Asks for two numbers from 0 on, so Section2 is left out. The result is keyed by number, though
  // Section1 comes first in the text.
  const auto sections = form->List("Section", 0, 2);
  REQUIRE(sections.size() == 2);
  CHECK(sections.at(1)->classId == "{A}");
  CHECK(sections.at(1)->Number("Height") == 7);
  // The count may be far larger than what is there; only the existing sections 1 and 2 come back.
  CHECK(form->List("Section", 1, 2'000'000'000).size() == 2);
}

TEST_CASE("A form that is cut off is none") {
  const std::string whole = formWith("BeginProperty Section0\nName = \"A\"\nEndProperty");
  REQUIRE(DsrReadForm(whole));
  // Tries each shorter text, up to the one that lacks just the last letter of the final End.
  for (size_t length = 0; length < whole.rfind("End") + 3; ++length)
    CHECK_FALSE(DsrReadForm(std::string_view(whole).substr(0, length)));
  std::string deep;
  // None of these blocks is closed. The reader must refuse them and not run out of stack on the
  // way down.
  for (int i = 0; i < 100'000; ++i) deep += "BeginProperty A\n";
  CHECK_FALSE(DsrReadForm(formWith(deep)));
}

TEST_CASE("Data are sought only beside the form") {
  const TestFolder folder;
  // Offset 4 skips the points. Eight bytes and the length 5 come next, so the name ends before "
  // and more", and its last byte is converted to UTF-8.
  writeFile(folder / "SALES.DSX", std::string("....") + std::string(8, '\0') + "\5Shop\xE9 and more");
  const struct {
    const char* value;
    std::optional<std::string> name;
  } cases[] = {
      {"\"Sales.dsx\":0004", "Shopé"}, {"\"C:\\elsewhere\\Sales.dsx\":4", "Shopé"},
      {"/etc/Sales.dsx:4", "Shopé"},   {"\"Sales.dsx\":FFFFFFF0", {}},
      {"\"Sales.dsx\"", {}},           {"\"other.dsx\":4", {}},
  };
  for (const auto& one : cases) {
    CAPTURE(one.value);
    DsrBlock form;
    form.values["Bindings"] = one.value;
    const auto reference = DsrBinaryRef::Parse(form, "Bindings", folder / "sales.dsr");
    // A wrong offset or a missing file shows only when the data are read; Parse itself fails here
    // only without the key.
    REQUIRE(reference);
    CHECK(reference->ReadTextBlob() == one.name);
  }
  CHECK_FALSE(DsrBinaryRef::Parse({}, "Bindings", folder / "sales.dsr"));
}

TEST_CASE("A picture is taken out whole, or not at all") {
  const TestFolder folder;
  const auto extracted = [&](const std::string& picture, char length) -> std::optional<std::string> {
    // The picture's length stands behind 24 bytes, with the lowest of its four bytes first.
    writeFile(folder / "p.dsx", std::string(24, '\0') + length + std::string(3, '\0') + picture);
    DsrBlock form;
    form.values["Picture"] = "\"p.dsx\":0000";
    RDTempFile file;
    if (!DsrBinaryRef::Parse(form, "Picture", folder / "p.dsr")->ExtractPicture(file)) return {};
    return readFile(file.GetFilePath());
  };
  // The length decides where the picture ends: 6 bytes give "BM and". The last case promises 3
  // bytes where only 2 follow, so nothing is taken.
  CHECK(extracted("BM and more", 6) == "BM and");
  CHECK(extracted("\xFF\xD8\xFF\xE0jpeg", 8) == "\xFF\xD8\xFF\xE0jpeg");
  CHECK_FALSE(extracted("\xFF\xD8\xFF\xE1jpeg", 8));
  CHECK_FALSE(extracted("BM", 3));
}
