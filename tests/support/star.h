// The cube of the example's star schema (cube/star_schema.h), in a folder of its own.
//
//   Star star;                     // shop.db and shop.cube
//   cube::Database database(star.definition);
//   star.database.query("SELECT ...");
//
// kStarFacts joins the facts with their dimensions.
#pragma once
#include "cube/star_schema.h"
#include "support/folder.h"
#include "support/sqlite_rows.h"

namespace vr {

inline constexpr char kStarFacts[] =
    "sales LEFT JOIN city ON city.id = city_id LEFT JOIN day ON day.id = day_id "
    "LEFT JOIN product ON product.code = product_code";

struct Star {
  Star();
  TestFolder folder;
  SqliteDatabase database;
  std::string definition;  // its path
};

}  // namespace vr
