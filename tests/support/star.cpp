/*
 * Fills shop.db in one transaction and writes the cube definition beside it.
 */
#include "support/star.h"

namespace vr {

Star::Star() : database(folder / "shop.db"), definition(folder / "shop.cube") {
  database.execute("BEGIN;" + starTables() + "COMMIT");
  writeFile(definition, starDefinition("shop.db"));
}

}  // namespace vr
