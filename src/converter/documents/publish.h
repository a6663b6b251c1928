// Inside the documents: makes one of the loaded model, or files in other formats when the request wants
// those ("alternate" content).
#pragma once

struct dtarnFile;

int dtarnMixedCadPublish(dtarnFile* job);  // 0 or -1 (reported)
