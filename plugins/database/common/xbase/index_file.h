// What the headers of index files say about their keys. The trees behind them are never read.
//
//   .ndx   a header of 512 bytes    12: key length (2 bytes), 16: key kind, 0 or 1 (2), 24: the expression
//   .ntx   a header of 1024 bytes   0: signature (2), 12: item length (2), 14: key length, which is 8 less
//                                   (2), 22: the expression (256), 280: not 0 when it descends
//   .mdx   pages of 512 bytes       0: the version, 2; 26: the size of a tag; 28: the count of tags (2); from
//                                   544 on the tags, each with the page of its header (4) and its name (11)
//          the header of a tag      8: flags, of which 8 says that it descends; 24: the expression (220)
//
// Numbers are little-endian, and expressions end with a zero.
#pragma once
#include <vector>

#include "plugins/database/common/xbase/source_file.h"

namespace vr::xbase {

// The texts are in the code page of the table.
struct IndexKey {
  std::string tag, expression;  // Only the keys of an .mdx have tags.
  bool descending = false;
};

// The extension of the file's name tells its format. Answers nothing for a file that is no such index.
std::optional<std::vector<IndexKey>> readIndexKeys(SourceFile&);

// Makes an .mdx without a key, in the place of what is there. Failures are CFileExceptions.
void createIndexFile(const std::string& path);

}  // namespace vr::xbase
