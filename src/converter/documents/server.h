// Inside the documents: messages to the server, and the workspace's check-in.
#pragma once

#include <cstdint>
#include <string>

struct dtarnFile;

// TEXT for the log, and the line "$MSG$ TEXT" for the server.
void dtarnServerTell(const std::string& text);

// "NONE", "LUMO", "CATIAV5" or "CGR".
const char* dtarnContentName(int32_t type);

// The request has failed as a whole: always false. `message` goes into the report.
bool dtarnDocumentFail(const std::string& message = "ZRL Creation Failed\n");

// What the request wants to see go wrong, for tests of servers.
enum dtarnDocumentTest : int32_t {
  DTARN_TEST_LOAD = 2,
  DTARN_TEST_OPTION_OR_TYPE = 3,
  DTARN_TEST_TRANSLATION = 4,
  DTARN_TEST_CHECKIN = 6,
  DTARN_TEST_CRASH = 7,
  DTARN_TEST_DUMMY = 9,
};
bool dtarnDocumentTests(dtarnDocumentTest test);

// Tells why the last document couldn't be published. The host's code, 0 without one.
int32_t dtarnPublishingErrorReport(const dtarnFile* job);

// Checks in what the workspace holds. After a failure the check-out is undone, and the server gets the
// text for a conflict, with its description in place of "%s", or that for an error with its status.
// The rest of the report is the caller's.
bool dtarnDocumentCheckIn(const char* conflictText, const char* errorText);
