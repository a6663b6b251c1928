// Inside the documents: sends messages to the server and checks in the workspace.
#pragma once

#include <cstdint>
#include <string>

struct dtarnFile;

// Prints a text to the log and sends it to the server as the line "$MSG$ TEXT".
void dtarnServerTell(const std::string& text);

// Returns the name of a content type: "NONE", "LUMO", "CATIAV5" or "CGR".
const char* dtarnContentName(int32_t type);

// Marks the whole request as failed and reports `message`. Always returns false.
bool dtarnDocumentFail(const std::string& message = "ZRL Creation Failed\n");

// Failures that a request can ask for, so that servers can be tested.
enum dtarnDocumentTest : int32_t {
  DTARN_TEST_LOAD = 2,
  DTARN_TEST_OPTION_OR_TYPE = 3,
  DTARN_TEST_TRANSLATION = 4,
  DTARN_TEST_CHECKIN = 6,
  DTARN_TEST_CRASH = 7,
  DTARN_TEST_DUMMY = 9,
};
bool dtarnDocumentTests(dtarnDocumentTest test);

// Reports why the last document couldn't be published. Returns the host's error code, or 0 if there
// is none.
int32_t dtarnPublishingErrorReport(const dtarnFile* job);

// Checks in the contents of the workspace. If that fails, the check-out is undone and the server
// gets a message: `conflictText` with the description of the conflict in place of "%s", or
// `errorText` with the status. Returns false then; the caller must report the error.
bool dtarnDocumentCheckIn(const char* conflictText, const char* errorText);
