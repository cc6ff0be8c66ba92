// The memos of a table. Their file is made of blocks, and a row holds the number of its memo's first block.
//
//   .dbt of dBASE III   blocks of 512 bytes; a memo ends with the byte 1A
//   .dbt of dBASE IV    the block size is the 2 bytes at 20; a memo begins with FF FF 08 00 and with 4 bytes
//                       of length, which count these 8 too
//   .fpt of FoxPro      the block size is the 2 bytes at 6; a memo begins with 4 bytes of kind and 4 of
//                       length
//
// A .dbt begins with the number of its next free block (4 bytes). The numbers of an .fpt are big-endian, the
// others little-endian.
#pragma once
#include "plugins/database/common/xbase/source_file.h"

namespace vr::xbase {

enum class MemoFormat { DBase3, DBase4, FoxPro };

class MemoFile {
 public:
  MemoFile(SourceFile, MemoFormat);

  // A memo that lies outside the file, or reaches beyond its end, means that the file is damaged.
  std::string read(uint32_t block);
  void keep(uint64_t mostBytes) { file_.keep(mostBytes); }

 private:
  std::string readToEndMark(uint64_t start);

  SourceFile file_;
  MemoFormat format_;
  uint32_t blockSize_ = 0;
};

// Adds memos to the .dbt of a dBASE III table, and makes the file when there is none. A memo that has the
// byte 1A is written as in dBASE IV. Failures are CFileExceptions.
class MemoWriter {
 public:
  explicit MemoWriter(const std::string& path);

  uint32_t add(std::string_view bytes);  // Answers the memo's first block.
  void flush();                          // The file is whole again, for those who read it.

 private:
  std::unique_ptr<CFile> file_;
  uint32_t nextBlock_ = 0;
};

}  // namespace vr::xbase
