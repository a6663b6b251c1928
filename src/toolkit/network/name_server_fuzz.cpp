// Fuzzing of name server records (foundation/fuzz/fuzz.h).
#include "toolkit/fuzz.h"

#include <sstream>

#include "toolkit/network/name_server_record.h"

using namespace std::string_literals;

namespace {

using fuzz::check;

// A repeated key keeps just its last text, so writing the record again needs no more room than the
// input had. If it gets shorter, zeros remain behind it in `written`; reading ends at the first
// empty key and doesn't reach them.
void readDatagram(const std::string& bytes) {
  std::string_view data = bytes;
  std::string request;
  btkNMSRecord record, again;
  if (!btkNMSTakeRecord(&data, &request, &record)) {
    check(data.size() == bytes.size() && record.Texts().empty(), "a failure takes nothing");
    return;
  }
  std::string written(bytes.size(), 0);
  std::span<char> room = written;
  check(btkNMSPutRecord(&room, request, record), "it fits where it came from");
  data = written;
  check(btkNMSTakeRecord(&data, &request, &again), "a written record is read");
  check(again.Texts() == record.Texts(), "the same one");
}

void readConnection(const std::string& bytes) {
  std::stringbuf from(bytes), to;
  btkIOStream stream;
  stream.Attach(&from, btkXDRSerializer::Instance());
  std::vector<btkNMSRecord> records;
  // If reading fails, the records completed before the failure are still in the list, so they are
  // checked as well.
  btkNMSReadRecords(stream, &records);
  for (const btkNMSRecord& record : records) {
    btkNMSRecord again;
    stream.Attach(&to, btkXDRSerializer::Instance());
    stream << record;
    check((stream >> again).IsGood(), "a written record is read");
    check(again.process == record.process && again.Texts() == record.Texts(), "the same one");
  }
}

std::vector<fuzz::Reader> makeReaders() {
  // Process 42 with one text, "Id" = "x". Each length stands twice, as a number of its own and at
  // the start of the string: 2, 2, Id and 1, 1, x.
  const std::string record =
      "\0\0\0\x2A\0\0\0\1"
      "\0\0\0\2\0\0\0\2Id\0\0\0\1\0\0\0\1x"s;
  return {
      {"datagrams", readDatagram, {"NMSACK_RECORD\0Id\0x\0Name\0server\0\0"s, "NMSREQ_PING\0\0"s}},
      {"connections", readConnection, {"\0\0\0\2"s + record + record, "\0\0\0\1"s + record}},
  };
}

}  // namespace

int main(int argc, char** argv) { return fuzz::run(argc, argv, makeReaders); }
