// A page's stream, byte by byte and by its records.
#include "output/content/page_content_stream.h"
#include "output/content/page_reader_api.h"
#include "output/formatting/book.h"
#include "output/formatting/objects/formatted_field.h"
#include "support/hex.h"
#include "support/limited_file.h"

using namespace vr;

TEST_CASE("A small page, byte by byte") {
  Book book({"a1"});
  // With the footer suppressed, the group header and the details are the only sections in the
  // expected bytes.
  book.options(book.footer()).suppress = true;
  QMMemFile file;
  PFPageContentStream stream(&file);
  must(book.page(1)->Save(stream));
  must(stream.Flush());

  // The characters go through std::string so that the closing zero becomes one of them: "A" turns
  // into 41 00.
  const auto text = [](std::string_view characters) {
    return hexOf(std::string(characters) + '\0') + " ";
  };
  const std::string format = "8010 8015 000A 0000 0000 0000 00000000 0011 ";       // starts, indents, ends
  // The length 001E counts all that follows it, names too: 16 bytes of numbers here, then 4 for
  // "@F1", 3 for "0B 05 00" and 7 for "Field1", which makes 30. A longer name needs a new length.
  const std::string field = "801A 001E 0000 0000 0578 00F0 0000 0000 0000 0000 ";  // at 0, 0: 1400 by 240
  // The top two bits of a record's type tell how its length is stored: 4052 has one byte for it,
  // 8051 two, C05B four, and a type such as 0001 has none. Whoever adds a value to a record here
  // must raise its length by the bytes added.
  const std::string expected =
      "0001 "
      "4052 03 01 FFFF "  // with a group tree; fit the page
      "8051 0012 00 " +
      text("DISPLAY") +
      "00 0001 0001 0000 0000 "  // no printer: portrait, Letter
      "800E 0003 01 00 00 "      // an object format: shown
      "800D 0028 A800000F " +
      text("Courier New") +
      "00 00 00 00000000 00C8 00E3 00000000 00000190 00000000 00 "
      "0010 8015 000A 0000 0000 0000 00000000 0011 "  // two field formats
      "0010 8015 000A 0000 0000 0000 00000000 0011 "
      "800F 001F 00 00 00 00 00 00000000 FFFFFFFF 0014 01 00 0014 0014 0014 0028 003C 0000 0000 "
      "0002 "
      "4003 02 00 00 "  // no pictures
      "0007 " +
      field + text("@F1") + "0B 05 00 " + text("Field1") +  // a formula of type text
      field + text("@F2") + "0B 05 00 " + text("Field2") +
      "0008 "
      "004A 804C 0005 01 0000 " +
      text("A") +
      "004B "  // the first group
      "0059 C05B 00000009 " +
      text("Section6") + "C05B 00000009 " + text("Section5") +
      "005A "
      "8009 0016 2D00 3B10 0168 0168 0168 0168 0001 0001 03 00 2D00 3B10 "
      "802E 000F 0000 0000 2D00 00F0 FFFFFFFF 01 00 00 "  // the group header
      "8030 000D 08 00 00 00 00 00 0001 00 " +
      text("A") +
      "00 00 "
      "002F "
      "802E 000E 0000 00F0 2D00 00F0 FFFFFFFF 40 01 "  // the details, below it
      "8030 000E 08 00 00 01 01 00 0001 00 " +
      text("a1") +
      "00 00 "
      "002F 000A 0004 "
      "4046 01 00 0047 "
      "0000";
  // The expected text is spaced by value and hexOf spaces by byte, so it goes to bytes and back
  // before the two are compared.
  CHECK(hexOf(file.GetBytes()) == hexOf(bytesOfHex(expected)));
}

namespace {

// The file stands before the stream because members are built in order and the stream is given the
// file's address.
struct Written {
  QMMemFile file;
  PFPageContentStream stream{&file};

  // Flushes first, as the stream may still hold bytes back, and returns a copy that can outlive
  // the file.
  std::string bytes() {
    must(stream.Flush());
    return std::string(file.GetBytes());
  }
};

// A field that is known only when all pages are.
struct Deferred : PFFormattedFieldObject {
  explicit Deferred(RDFieldObject& object) : PFFormattedFieldObject(object) {
    must(ResolveFormats({}));
    takeDesignBounds();
    deferred_ = true;
  }
  // Naming the base class goes past any answer of PFFormattedFieldObject, so a format instance
  // that is not shown can still hide this object.
  bool IsVisible() const override { return PFFormattedObject::IsVisible(); }
};

}  // namespace

TEST_CASE("Values by their type") {
  // Values are laid out as they lie in memory, while the stream writes the high byte first: on a
  // little-endian machine 258 goes in as 02 01 00 00 and comes out as 00 00 01 02.
  const auto bytes = [](auto... values) {
    std::string all;
    (all.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
    return all;
  };
  // Numbers and currencies come in hundredths, so -150.0 is written as the double -1.5. A date and
  // time is two integers, each turned round on its own.
  const struct {
    FieldType type;
    std::string value;
    const char* written;
  } cases[] = {
      {FieldType::Int8s, bytes(int8_t(-2)), "FE"},
      {FieldType::Int16s, bytes(int16_t(-2)), "FFFE"},
      {FieldType::Boolean, bytes(uint16_t(1)), "0001"},
      {FieldType::Int32u, bytes(uint32_t(258)), "00000102"},
      {FieldType::Number, bytes(1999.0), "4033FD70A3D70A3D"},  // 19.99
      {FieldType::Currency, bytes(-150.0), "BFF8000000000000"},
      {FieldType::Date, bytes(int32_t(2451545)), "00256859"},
      {FieldType::String, "ab", "616200"},
      {FieldType::DateTime, bytes(int32_t(1), int32_t(2)), "0000000100000002"},
      {FieldType::Blob, "ab", ""},
  };
  for (auto& c : cases) {
    Written page;
    // WriteValue gets a pointer and no size, so the type must tell how much to read; a string ends
    // at its zero. A blob writes nothing and still succeeds.
    must(page.stream.WriteRecord(1, 4, [&] { return page.stream.WriteValue(c.type, c.value.c_str()); }));
    // The six bytes skipped are two of type and four of length, the 4 given to WriteRecord.
    CHECK(hexOf(page.bytes().substr(6)) == hexOf(bytesOfHex(c.written)));
  }
  CHECK(Written().stream.WriteValue(FieldType::String, nullptr) == 14596);
}

TEST_CASE("What stands in the place of deferred, hidden and empty objects") {
  Book book({"a1"});
  const Ref<PFFormattedPage> page = book.page(1);
  PFFormattedSection& details = *page->FirstBodySection();
  auto& object = static_cast<RDFieldObject&>(details.GetObjects()[0]->GetReportObject());
  details.AddObject(std::make_unique<Deferred>(object));
  // The section now owns the object, so the test keeps its index to reach it later.
  const size_t deferred = details.GetObjects().size() - 1;

  // Each call saves the same page to a stream of its own, so that an option set for one check
  // cannot reach the next.
  const auto kindsOf = [&](PageOption option, uint32_t value) {
    Written written;
    written.stream.SetOption(option, value);
    must(page->Save(written.stream));
    PageContent content;
    must(readPage(written.bytes(), content));
    std::vector<PageObject::Kind> kinds;
    for (const PageObject& one : content.sections[0].objects) kinds.push_back(one.kind);
    return kinds;
  };
  using enum PageObject::Kind;
  CHECK(kindsOf(PageOption::PlaceHolders, 0) == std::vector{Field, Field});
  CHECK(kindsOf(PageOption::PlaceHolders, vrAllowPlaceHolders) == std::vector{Field, PlaceHolder});

  // This comes after the checks of place holders, since the object stays hidden on the page from
  // here on.
  auto hidden = std::make_shared<RDReportObjectFormatInstance>();
  hidden->shown = false;
  details.GetObjects()[deferred]->SetFormatInstance(hidden);
  CHECK(kindsOf(PageOption::ValueFormats, 0) == std::vector{Field});
  CHECK(kindsOf(PageOption::ValueFormats, vrIncludeHiddenFields) == std::vector{Field, Field});
}

TEST_CASE("Options go through an archive, and add to those of the stream") {
  PFOptionTable options;
  options.Set(PageOption::ValueFormats, vrIncludeFieldValues);
  options.Set(0x35, 7);
  CMemFile file;
  {
    CArchive archive(file, CArchive::store);
    options.Serialize(archive);
    archive.Close();
  }
  // A count of two bytes, then two bytes of option and four of value for each entry, low byte
  // first, unlike the page's stream.
  CHECK(hexOf(file.data) == "02 00 02 00 01 00 00 00 35 00 07 00 00 00");
  file.Seek(0, CFile::begin);
  CArchive archive(file, CArchive::load);
  PFOptionTable read;
  read.Serialize(archive);
  Written page;
  page.stream.CopyOptions(read);
  // The table read has no entry for images, so the stream must keep its own value.
  CHECK(page.stream.GetOption(PageOption::Images) == vrDIBImageType);
  CHECK(page.stream.HasValueFormatOption(vrIncludeFieldValues));
  CHECK_FALSE(page.stream.HasValueFormatOption(vrIncludeHiddenFields));
}

TEST_CASE("A page that cannot be written says so") {
  Book book;
  LimitedFile file(100);
  PFPageContentStream stream(&file);
  // Save may succeed while bytes still wait in the stream, and then only Flush meets the full
  // file; so either may report the error.
  const ErrorCode written = book.page(1)->Save(stream), flushed = stream.Flush();
  CHECK((written == 31555 || flushed == error::diskFull));
}
