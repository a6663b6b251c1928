{
  "units": "mm",
  "components": [
    {"id": 1, "model": "spindle.prt"},
    {"id": 2, "model": "handle.prt", "at": [0, -45, 83], "axes": [[1, 0, 0], [0, 0, -1], [0, 1, 0]]}
  ]
}
