/*
 * Turns lists of strokes into PNG pictures and stores one for each product in the database. draw
 * does the work for both callers: addProducts writes its result into the table as a hexadecimal
 * blob, and shopLogo returns it as the bytes of a file. The names in kProducts have to equal those
 * in the generated orders, because the reports join the two by name.
 */
#include "orders/products.h"

#include <iomanip>
#include <sstream>

#include "orders/orders_database.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"

namespace vr {
namespace {

// Each stroke is a circle, "o x y radius", or a line through points. A product has a square of 100 by 100.
constexpr const char* kProducts[][2] = {
    {"Brake pads", "14 24 86 24 86 44 14 44 14 24; 50 24 50 10; 14 58 86 58 86 78 14 78 14 58; 50 78 50 92"},
    {"Chain",
     "o 22 50 7; o 50 50 7; o 78 50 7; 22 34 50 34; 22 66 50 66; 50 34 78 34; 50 66 78 66; o 22 50 16; "
     "o 50 50 16; o 78 50 16"},
    {"Child seat", "26 8 46 8 48 50 76 50 76 64 30 64 26 8; 42 64 42 92 66 92; 47 34 66 38 66 50"},
    {"Helmet",
     "8 62 14 38 30 22 52 16 74 24 88 42 92 62 8 62; 28 50 36 32; 48 48 52 28; 70 50 66 34; "
     "26 62 48 88 72 62"},
    {"Inner tube", "o 50 50 42; o 50 50 27; 50 77 50 62"},
    {"Lamp set", "14 38 14 62 40 62 58 78 58 22 40 38 14 38; 70 50 92 50; 68 34 88 22; 68 66 88 78"},
    {"Lock", "28 46 28 24 38 12 62 12 72 24 72 46; 18 46 82 46 82 90 18 90 18 46; o 50 63 5; 50 68 50 78"},
    {"Pannier", "14 28 86 28 80 90 20 90 14 28; 18 52 82 52; 38 28 38 14 62 14 62 28; 50 46 50 62"},
    {"Saddle", "6 26 36 30 66 18 94 18 92 38 66 42 36 42 8 36 6 26; 34 42 48 56 78 56 82 40; 62 56 58 92"},
    {"Touring frame", "34 28 74 26 48 76 34 28 10 76 48 76; 72 16 92 76; 30 16 34 28; 64 14 78 16"},
    {"Wheel set", "o 50 50 43; o 50 50 7; 7 50 93 50; 50 7 50 93; 20 20 80 80; 80 20 20 80"},
};
constexpr char kBicycle[] =
    "o 32 66 28; o 128 66 28; 32 66 58 26 108 24 74 66 58 26; 32 66 74 66; 104 10 128 66; 54 14 58 26; 44 14 "
    "66 14; "
    "90 8 104 10 112 16";

// A PNG file with the strokes. All pictures are 100 units high.
std::string draw(const char* strokes, int width, Color colour) {
  constexpr int kDots = 2;  // pixels of a unit
  // A width of 160 units gives 320 by 200 pixels.
  const auto picture = std::make_shared<Bitmap>(width * kDots, 100 * kDots);
  CDC dc = CDC::onBitmap(picture);
  dc.SetWorldTransform({.a = kDots, .d = kDots});
  dc.SelectPen({.width = 4, .color = colour});
  // Circles stay outlines; a filled one could cover strokes drawn before it.
  dc.SelectBrush({BrushStyle::Null});
  std::istringstream all(strokes);
  // std::ws skips the space after each semicolon, so that stroke[0] is the letter or a digit.
  for (std::string stroke; std::getline(all >> std::ws, stroke, ';');) {
    std::istringstream numbers(stroke);
    int x = 0, y = 0, radius = 0;
    if (stroke[0] == 'o') {
      // ignore drops the letter. "o 22 50 7" gives a box from 15, 43 to 29, 57.
      numbers.ignore() >> x >> y >> radius;
      dc.Ellipse({x - radius, y - radius, x + radius, y + radius});
      continue;
    }
    std::vector<Point> line;
    while (numbers >> x >> y) line.push_back({x, y});
    dc.Polyline(line);
  }
  return writePng(*picture);
}

}  // namespace

void addProducts(sqlite3& database) {
  // "main." is needed: generateOrders leaves a temporary table "products", which the bare name would mean.
  executeSql(database, "CREATE TABLE main.products(name VARCHAR(20) PRIMARY KEY, picture BLOB)");
  for (auto [name, strokes] : kProducts) {
    std::ostringstream statement;
    statement << "INSERT INTO main.products VALUES ('" << name << "', x'" << std::hex << std::setfill('0');
    // uint8_t keeps a byte above 0x7F at two digits: a PNG begins with 0x89, which as a signed
    // char would come out as ffffff89. The width holds for one output only, so it is set again for
    // every byte.
    for (const char byte : draw(strokes, 100, rgb(0, 70, 140)))
      statement << std::setw(2) << int(uint8_t(byte));
    executeSql(database, statement.str() + "')");
  }
}

std::string shopLogo() {
  return draw(kBicycle, 160, rgb(200, 70, 20));
}

}  // namespace vr
