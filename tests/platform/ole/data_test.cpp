/*
 * Checks that data keeps its meaning between the toolkit's clipboard formats and the MIME types of
 * other programs. A COleDataSource holds bytes under a format; mimeTypes and dataAs show what
 * others would see of it, and foreignData turns what others offer into a data object with our
 * formats. The clipboard outlives a single test, so the tests that fill it end by clearing it.
 */
#include <thread>

#include "old_bytes.h"
#include "platform/draw/bitmap.h"
#include "platform/ole/ole.h"
#include "platform/ole/transfer.h"
#include "platform/window/application.h"

using namespace vr;

TEST_CASE("a clipboard format has one number, however its name is written") {
  ClipFormat rich = RegisterClipboardFormat("Rich Text Format");
  // Registered formats start at 0xC000, which keeps them apart from predefined ones such as
  // CF_TEXT.
  CHECK(rich >= 0xC000);
  CHECK(RegisterClipboardFormat("RICH text format") == rich);
  CHECK(RegisterClipboardFormat("Another") != rich);
  // The first spelling stays: registering "RICH text format" gave the same number but did not
  // rename it. A predefined format has no registered name, so the answer for CF_TEXT is empty.
  CHECK(clipboardFormatName(rich) == "Rich Text Format");
  CHECK(clipboardFormatName(CF_TEXT) == "");
}

TEST_CASE("who has one of a pair of formats answers for the other") {
  // CF_TEXT is in the Windows code page, so ö is F6 and € is 80. Its text ends at the first 0: of
  // the ten bytes in the second row only the five before "rest" and its 0 count. The literals are
  // split before the "e" because it would be read as another hex digit of \xDF.
  struct {
    ClipFormat there;
    std::string data;
    ClipFormat wanted;
    std::string answer;
  } cases[] = {
      {CF_UNICODETEXT, "Größe €", CF_TEXT,
       "Gr\xF6\xDF"
       "e \x80"},
      {CF_TEXT,
       std::string("Gr\xF6\xDF"
                   "e\0rest",
                   10),
       CF_UNICODETEXT, "Größe"},
      {CF_DIB, smallDib(), CF_BITMAP, smallDib()},
  };
  for (auto& c : cases) {
    COleDataSource source;
    source.CacheGlobalData(c.there, c.data);
    CHECK(source.has(c.wanted));
    CHECK(source.data(c.wanted) == c.answer);
    // The partner format is made on request and not listed, so formats() names just what was put
    // in.
    CHECK(source.formats() == std::vector<ClipFormat>{c.there});
    CHECK(!source.has(CF_ENHMETAFILE));
    CHECK(!source.data(CF_ENHMETAFILE));
  }
}

TEST_CASE("the clipboard keeps what was put there, until something else is") {
  auto source = std::make_shared<COleDataSource>();
  source->CacheGlobalData(CF_UNICODETEXT, "copied");
  source->SetClipboard(source);
  // After the reset the test no longer owns the source. That the weak pointer has expired further
  // down shows that nothing kept it once the next source took its place.
  std::weak_ptr<COleDataSource> first = source;
  source.reset();
  COleDataSource::FlushClipboard();
  CHECK(clipboard()->data(CF_UNICODETEXT) == "copied");
  auto next = std::make_shared<COleDataSource>();
  next->SetClipboard(next);
  CHECK(first.expired());
  clearClipboard();
  // The test still holds next here, so the list is empty because of the clearing and not because
  // the source died.
  CHECK(clipboard()->formats().empty());
}

TEST_CASE("what another thread copies can be pasted here") {
  clipboard();  // the toolkit runs
  auto source = std::make_shared<COleDataSource>();
  source->CacheGlobalData(CF_UNICODETEXT, "far");
  std::thread copier([&] {
    source->SetClipboard(source);
    CHECK(clipboard()->data(CF_UNICODETEXT) == "far");
  });
  // The order matters: join makes sure that the copy was made, and PumpMessages then handles what
  // waits for this thread before it reads the clipboard.
  copier.join();
  PumpMessages();
  CHECK(clipboard()->data(CF_UNICODETEXT) == "far");
  clearClipboard();
}

TEST_CASE("other programs know our formats by their own names") {
  ClipFormat rich = RegisterClipboardFormat("Rich Text Format"),
             html = RegisterClipboardFormat("HTML Format"),
             own = RegisterClipboardFormat("Vantrel Reports Object");
  // Text loses its carriage returns and becomes UTF-8, and HTML loses the header lines before its
  // first tag. A format without a MIME type of its own gets a prefix and its name, with spaces as
  // %20, and its bytes pass unchanged, zeros included.
  struct {
    ClipFormat format;
    std::string data, mimeType, seen;
  } cases[] = {
      {CF_UNICODETEXT, "one\r\ntwo", "text/plain", "one\ntwo"},
      {CF_TEXT, "caf\xE9", "text/plain", "café"},
      {rich, "{\\rtf1 a}", "text/rtf", "{\\rtf1 a}"},
      {html, "Version:0.9\r\nStartHTML:000\r\n<html>a</html>", "text/html", "<html>a</html>"},
      {own, std::string("\1\0\2", 3), "application/vnd.vr.Vantrel%20Reports%20Object",
       std::string("\1\0\2", 3)},
  };
  for (auto& c : cases) {
    COleDataSource source;
    source.CacheGlobalData(c.format, c.data);
    auto types = mimeTypes(source);
    // Exactly one: CF_TEXT and CF_UNICODETEXT answer for each other, yet text/plain may not be
    // listed twice.
    CHECK(std::count(types.begin(), types.end(), c.mimeType) == 1);
    CHECK(dataAs(source, c.mimeType) == c.seen);
  }
}

TEST_CASE("data of other programs come in our formats") {
  ClipFormat html = RegisterClipboardFormat("HTML Format"), file = RegisterClipboardFormat("FileName"),
             own = RegisterClipboardFormat("MultiVantrelObjects");
  // The eight bytes of HTML are a byte order mark and three UTF-16 characters, "<b>". From the
  // list of addresses the comment and the http line are passed over, and %20 in the file's path
  // becomes a space. The last row finds its format although the MIME type is all lower case.
  struct {
    std::string mimeType, data;
    ClipFormat format;
    std::string seen;
  } cases[] = {
      {"text/plain", "one\ntwo", CF_UNICODETEXT, "one\r\ntwo"},
      {"text/plain", "naïve", CF_TEXT, "na\xEFve"},
      {"text/html", std::string("\xFF\xFE<\0b\0>\0", 8), html, "<b>"},
      {"text/uri-list", "# a list\r\nhttp://a/b\r\nfile:///tmp/a%20b.bmp\r\n", file, "/tmp/a b.bmp"},
      {"application/vnd.vr.multivantrelobjects", "xyz", own, "xyz"},
  };
  for (auto& c : cases) {
    // The first function lists the types on offer, the second fetches one. An unknown type comes
    // first, so the search has to go on past it.
    auto data = foreignData(
        [&] {
          return std::vector<std::string>{"x/unknown", c.mimeType};
        },
        [&](const std::string& type) { return type == c.mimeType ? c.data : ""; });
    CHECK(data->has(c.format));
    CHECK(data->data(c.format) == c.seen);
    CHECK(!data->has(CF_DIB));
  }
}

TEST_CASE("a bitmap leaves as PNG and comes back") {
  COleDataSource source;
  source.CacheGlobalData(CF_DIB, smallDib());
  std::string png = dataAs(source, "image/png");
  auto data = foreignData([] { return std::vector<std::string>{"image/png"}; },
                          [&](const std::string&) { return png; });
  auto dib = data->data(CF_BITMAP);
  REQUIRE(dib);
  auto bitmap = readDib(*dib);
  REQUIRE(bitmap);
  CHECK(bitmap->width() == 2);
  // The mask drops the top byte, which holds no colour. The DIB stores blue, green, red, so its
  // bytes 00 00 FF are the red pixel 0xFF0000.
  CHECK((bitmap->row(0)[0] & 0xFFFFFF) == 0xFF0000);
  CHECK((bitmap->row(0)[1] & 0xFFFFFF) == 0x0000FF);
  CHECK(!readPictureOnWhite("no picture"));
}

TEST_CASE("a PNG of another program keeps its resolution, and lies on white") {
  Bitmap clear(1, 1);
  // Fully transparent, with black beneath: if transparency were just dropped, the pixel would come
  // out as 000000 and not as white.
  clear.row(0)[0] = 0;
  clear.dpiX = 300;
  clear.dpiY = 150;
  auto data = foreignData([] { return std::vector<std::string>{"image/png"}; },
                          [&](const std::string&) { return writePng(clear); });
  auto bitmap = readDib(data->data(CF_DIB).value());
  REQUIRE(bitmap);
  CHECK((bitmap->row(0)[0] & 0xFFFFFF) == 0xFFFFFF);
  CHECK((bitmap->dpiX == 300 && bitmap->dpiY == 150));
}
