// Documents of other CAD systems in a server's workspace: a request may want one made of a model, or a
// model made of one (dvconInputTypeGet and dvconOutputTypeGet tell which). Results go straight into the
// workspace and are checked in; the server hears of each step.
//
//   request.cpp   which way a request goes, for the job loop
//   publish.cpp   a document from a model
//   import.cpp    a model from a document, and documents without content that hold a place
//   server.h      what these share: messages, check-in
#pragma once

struct dtarnFile;

enum class dtarnDocumentResult {
  kGoOn,    // also when the request has nothing to do with documents
  kDone,    // there is nothing left to convert
  kFailed,  // reported
};

// Does the document's part of a request. After kGoOn the model becomes viewable files, like any other.
dtarnDocumentResult dtarnDocumentConvert(dtarnFile* job);

// While the job's model is loaded: imports it from its document, or holds a place for one.
dtarnDocumentResult dtarnDocumentImport(dtarnFile* job);

// Tells the server when the model of such a request couldn't be loaded. False for all others.
bool dtarnDocumentWasLost(const dtarnFile* job, int status);
