{
  "units": "mm",
  "components": [
    {"id": 40, "model": "base.prt"},
    {"id": 41, "model": "motor.prt", "at": [60, 0, 85]},
    {"id": 42, "model": "housing.prt", "at": [205, 0, 85]},
    {"id": 43, "model": "switchbox.prt", "at": [300, 60, 20], "connector": {
      "TYPE": "X1", "PIN": [{"NUMBER": 1, "WIRE": "U"}, {"NUMBER": 2, "WIRE": "V"}, {"NUMBER": 3, "WIRE": "W"}]}},
    {"id": 44, "model": "loom.prt"}
  ],
  "pipelines": [
    {"id": 1, "name": "SUCTION", "radius": 16, "colour": [0.2, 0.4, 0.8],
     "points": [[255, 0, 85], [330, 0, 85], [330, -130, 85]],
     "from": {"INLET": "fitting"}, "to": {"TANK": "point"}},
    {"id": 2, "name": "PRESSURE", "radius": 12, "colour": [0.8, 0.3, 0.2],
     "points": [[230, 0, 150], [230, 0, 240], [420, 0, 240]],
     "from": {"OUTLET": "fitting"}, "to": {"FILTER": "fitting", "GAUGE": "csys"}}
  ]
}
