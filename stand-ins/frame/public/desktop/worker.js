// The frame runs what it needs in here: an extension may open plain windows, show notifications and keep the system awake.
