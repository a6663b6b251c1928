{
  "units": "mm",
  "components": [
    {"id": 40, "model": "pad.prt"},
    {"id": 41, "model": "bolt.prt", "at": [0, 0, -4]}
  ]
}
