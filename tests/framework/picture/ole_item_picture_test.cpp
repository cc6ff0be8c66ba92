/*
 * Loads picture files into a QMOleItem and checks the error codes, the extent and the stored
 * bitmap.
 */
#include "framework/document/document.h"
#include "framework/document/ole_item.h"
#include "samples.h"

using namespace vr;

TEST_CASE("A picture file becomes a static item, at 15 twips a pixel") {
  QMDoc document;
  QMOleItem item(document);
  CHECK(item.CreateFromPictureFile(samplePath("missing.png")) == 14531);
  CHECK(item.CreateFromPictureFile(samplePath("blank.ole")) == 14849);
  CHECK(!item.HasObject());

  REQUIRE(item.CreateFromPictureFile(samplePath("colour.tif")) == 0);
  CHECK(item.GetType() == OleKind::Static);
  Size twips;
  CHECK(item.GetExtentInTwips(twips));
  // The sample has 32 by 16 pixels: 32 * 15 = 480 and 16 * 15 = 240.
  CHECK(twips == Size{480, 240});
  CHECK(quartersOf(*readDib(item.GetPresentationData(CF_DIB).value())) == kColours);
}
