/*
 * Makes a temporary file with and without deletion on close, checks its mode, size and path while
 * the object lives, and then whether the file outlasts it.
 */
#include "framework/files/temp_file.h"

#include <doctest/doctest.h>
#include <sys/stat.h>

using namespace vr;

TEST_CASE("A temporary file is its user's alone, and goes with its object if it was asked to") {
  for (const bool deleteOnClose : {true, false}) {
    std::string path;
    {
      RDTempFile file(deleteOnClose);
      file.CreateTempFile("epf");
      file.Write("abc", 3);
      file.Close();
      path = file.GetFilePath();
      struct stat status;
      REQUIRE(stat(path.c_str(), &status) == 0);
      CHECK((status.st_mode & 0777) == 0600);
      CHECK(status.st_size == 3);
      CHECK(path.find("/epf") != std::string::npos);
    }
    CHECK(fileExists(path) != deleteOnClose);
    // A kept file has to be removed here, else the run leaves it behind.
    if (!deleteOnClose) removeFile(path);
  }
}
