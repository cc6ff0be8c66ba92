// The records of what drivers keep with a table: its private data and its connect buffer.
#include <algorithm>
#include <map>

#include "database/access/registry/driver_names.h"
#include "database/access/registry/session.h"
#include "database/access/server_files.h"
#include "database/definition/stored_groups.h"

namespace vr::stored {
namespace {

constexpr uint32_t kRecordSetData = 3;

// The private data of a record set's table are the address of an object, which is of no use in a file.
bool isHostsObject(const DBTableRecord& table, const DBTablePrivateData& data) {
  return data.kind == kRecordSetData && DBIsRecordSetDriver(table.driverName);
}

DBTableRecord* findBlockTable(const DBConnectionRecord& connection, const std::string& alias) {
  DBTableRecord* table = DBFindTableRecord(connection, alias);
  return table && table->name == alias ? table : nullptr;
}

void transferPrivateData(Stream& stream, std::string& alias, DBTablePrivateData& data) {
  stream.Text(kBlockTable, alias);
  stream.Values(kPrivateKind, {data.kind});
  stream.Bytes(kPrivateBytes, data.bytes);
}

void transferBufferUse(Stream& stream, uint32_t& id, std::string& alias) {
  stream.Values(kBufferId, {id});
  stream.Text(kBlockTable, alias);
}

void transferBuffer(Stream& stream, DBGlobalBuffer& buffer) {
  std::string bytes = toStoredBlock(buffer.bytes);
  stream.Values(kBufferKind, {buffer.kind});
  stream.Bytes(kBufferBytes, bytes);
  stream.Values(kBufferIsCompared, {{buffer.compareText, 4}});
  if (stream.IsReading()) buffer.bytes = fromStoredBlock(bytes);
}

}  // namespace

void writePrivateData(Stream& stream, const DBConnectionRecord& connection) {
  for (const auto& table : connection.Tables()) {
    std::string alias = table->name;
    DBTablePrivateData data = table->privateData;
    if (!alias.empty() && !data.bytes.empty() && !isHostsObject(*table, data))
      transferPrivateData(stream, alias, data);
  }
}

void readPrivateData(Stream& stream, DBConnectionRecord& connection) {
  while (stream.IsNext(kBlockTable)) {
    std::string alias;
    DBTablePrivateData data;
    transferPrivateData(stream, alias, data);
    DBTableRecord* table = findBlockTable(connection, alias);
    if (table && !isHostsObject(*table, data)) table->privateData = std::move(data);
  }
}

// Buffers are numbered from 1 by their contents, so that the stream does not depend on the sessions.
void writeConnectBuffers(Stream& stream, const DBConnectionRecord& connection) {
  std::vector<DBGlobalBuffer> written;
  for (const auto& table : connection.Tables()) {
    if (table->name.empty() || !table->connectBuffer) continue;
    DBGlobalBuffer buffer = DBWithoutPassword(DBWithStoredServerPath(connection, *table->connectBuffer));
    if (buffer.bytes.empty()) continue;
    auto id = uint32_t(std::ranges::find(written, buffer) - written.begin() + 1);
    std::string alias = table->name;
    transferBufferUse(stream, id, alias);
    if (id <= written.size()) continue;
    transferBuffer(stream, buffer);
    written.push_back(std::move(buffer));
  }
}

void readConnectBuffers(Stream& stream, DBConnectionRecord& connection) {
  std::map<uint16_t, std::shared_ptr<DBGlobalBuffer>> buffers;
  while (stream.IsNext(kBufferId)) {
    uint32_t id = 0;
    std::string alias;
    transferBufferUse(stream, id, alias);
    std::shared_ptr<DBGlobalBuffer>& buffer = buffers[uint16_t(id)];  // The upper half is no part of the id.
    if (!buffer) {
      buffer = std::make_shared<DBGlobalBuffer>();
      transferBuffer(stream, *buffer);
    }
    if (DBTableRecord* table = findBlockTable(connection, alias)) table->connectBuffer = buffer;
  }
}

}  // namespace vr::stored
