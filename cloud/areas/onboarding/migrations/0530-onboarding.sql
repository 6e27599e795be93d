CREATE TABLE onboarding_steps (
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  step TEXT NOT NULL,
  taken_at TEXT NOT NULL,
  PRIMARY KEY (user_id, step)
) STRICT;

CREATE TABLE onboarding_answers (
  user_id TEXT PRIMARY KEY REFERENCES users ON DELETE CASCADE,
  use_cases_json TEXT NOT NULL,
  referral TEXT
) STRICT;
