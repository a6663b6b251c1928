// Inside the documents: makes a document from the loaded model, or files in other formats if the
// request asks for "alternate" content.
#pragma once

struct dtarnFile;

int dtarnMixedCadPublish(dtarnFile* job);  // 0, or -1 after an error report
