{
  "units": "mm",
  "components": [
    {"id": 40, "model": "bracket.prt"},
    {"id": 41, "model": "pin.prt", "at": [0, -17, 32], "axes": [[1, 0, 0], [0, 0, -1], [0, 1, 0]]},
    {"id": 42, "model": "lever.prt", "at": [0, 0, 32], "axes": [[0.8660, 0, -0.5], [0, 1, 0], [0.5, 0, 0.8660]]}
  ]
}
