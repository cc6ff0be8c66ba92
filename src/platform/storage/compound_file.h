// A compound file is a small file system: a header, then sectors of 512 bytes (version 3) or 4096 (version 4,
// which we write only beyond 2 GB). All numbers are little-endian; the structures below stand in the file as
// they are.
//
//   header      512 bytes, in version 4 with zeros up to 4096. Sector 0 begins after it.
//   FAT         4 bytes for each sector: the next one of its chain, or one of the special values. Which
//               sectors hold the FAT itself stands in the header (the first 109) and in a chain of DIFAT
//               sectors, each of which ends with the number of the next.
//   directory   a chain of records of 128 bytes; the first is the root. The elements of a storage form a
//               red-black tree, ordered by the length of their names and then by upper-case letters.
//   streams     from 4096 bytes on, a chain of sectors each.
//   mini stream the root record's own stream: all smaller streams, in pieces of 64 bytes. The mini FAT, a
//               chain of sectors, holds their chains.
//
// The sector that covers the bytes before 2 GB belongs to nobody: other programs lock bytes there.
#pragma once
#include "platform/storage/directory.h"

namespace vr {

constexpr uint64_t kCompoundSignature = 0xE11AB1A1E011CFD0;  // D0 CF 11 E0 A1 B1 1A E1

#pragma pack(push, 4)
struct CompoundHeader {
  uint64_t signature;
  GUID unused;
  uint16_t minorVersion, version, byteOrder, sectorShift, miniShift;
  uint16_t reserved[3];
  uint32_t directorySectors;  // version 3: 0
  uint32_t fatSectors, directoryStart, transaction, smallestChain, miniFatStart, miniFatSectors, difatStart,
      difatSectors;
  uint32_t fat[109];
};
struct DirectoryRecord {
  char16_t name[32];     // ends with 0
  uint16_t nameBytes;    // with the 0
  uint8_t type, colour;  // colour: 0 red, 1 black
  uint32_t left, right, first;
  GUID clsid;
  uint32_t stateBits;
  int64_t created, modified;
  uint32_t start;
  uint64_t size;  // version 3: only the lower half counts
};
#pragma pack(pop)
static_assert(sizeof(CompoundHeader) == 512 && sizeof(DirectoryRecord) == 128);

enum : uint8_t { StorageRecord = 1, StreamRecord = 2, RootRecord = 5 };
enum : uint32_t { MaxSector = 0xFFFFFFFA, DifatSector = 0xFFFFFFFC, FatSector, EndOfChain, FreeSector };
constexpr uint32_t kNoRecord = 0xFFFFFFFF;
constexpr uint32_t kMiniSector = 64, kSmallestChain = 4096;

// Throws STG_E_INVALIDHEADER or STG_E_DOCFILECORRUPT unless every chain and record is sound and all bytes are
// there.
Directory readCompoundFile(std::shared_ptr<DataFile>, const std::shared_ptr<Scratch>&);

// Where the streams lie in the file that was written.
struct WrittenStream {
  std::shared_ptr<Content> content;
  Runs runs;
};
std::vector<WrittenStream> writeCompoundFile(const Directory&, Directory::Id storage, DataFile& to);

}  // namespace vr
